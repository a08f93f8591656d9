/** Tabs of which one is current. The arrow keys go from one to the next. */
import type { ComponentChildren, TargetedKeyboardEvent } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { Icon } from "./icon.tsx";

export type tab = {
	readonly id: string;
	readonly label: string;
	/** Stands before the label, and is no part of the tab's name. */
	readonly sign?: ComponentChildren;
};

/** Which tab a key leads to; -1 is the last one. */
const steps: Record<string, (index: number) => number> = {
	ArrowLeft: (index) => index - 1,
	ArrowRight: (index) => index + 1,
	Home: () => 0,
	End: () => -1,
};

function follow_key(event: TargetedKeyboardEvent<HTMLDivElement>): void {
	const tabs = [
		...event.currentTarget.querySelectorAll<HTMLElement>("[role=tab]"),
	];
	const index = tabs.indexOf(event.target as HTMLElement);
	const step = steps[event.key];
	if (step === undefined || index < 0) return;
	event.preventDefault();
	const next = tabs.at(step(index) % tabs.length);
	next?.focus();
	next?.click();
}

export function Tab_bar({
	name,
	class: look,
	tabs,
	current,
	select,
	close,
}: {
	name: string;
	class?: string;
	tabs: readonly tab[];
	current: string | undefined;
	select: (id: string) => void;
	/** Without it, the tabs stay. */
	close?: (id: string) => void;
}) {
	const current_tab = useRef<HTMLDivElement>(null);
	// There may be more tabs than fit.
	useLayoutEffect(
		() => current_tab.current?.scrollIntoView({ block: "nearest" }),
		[current],
	);
	return (
		<div
			role="tablist"
			aria-label={name}
			class={look}
			onKeyDown={follow_key}
			onWheel={({ currentTarget, deltaY }) => {
				currentTarget.scrollLeft += deltaY;
			}}
		>
			{tabs.map(({ id, label, sign }) => {
				const is_current = id === current;
				return (
					<div
						key={id}
						role="presentation"
						ref={is_current ? current_tab : undefined}
					>
						<button
							type="button"
							role="tab"
							aria-selected={is_current}
							tabIndex={is_current ? 0 : -1}
							title={label}
							onClick={() => select(id)}
						>
							{sign}
							<span class="cut">{label}</span>
						</button>
						{close && (
							<button
								type="button"
								aria-label={`Close ${label}`}
								tabIndex={is_current ? 0 : -1}
								onClick={() => close(id)}
							>
								<Icon shape="close" />
							</button>
						)}
					</div>
				);
			})}
		</div>
	);
}
