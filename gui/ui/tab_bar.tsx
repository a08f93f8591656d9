/** Tabs of which one is current. The arrow keys go from one to the next. */
import type { ComponentChildren, TargetedKeyboardEvent } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import * as Arrow_keys from "./arrow_keys.ts";
import { Icon } from "./icon.tsx";

export type tab<Item> = {
	readonly item: Item;
	/** No other tab of the same bar has it. */
	readonly label: string;
	/** Is shown when the mouse rests on the tab. */
	readonly title?: string;
	/** Stands before the label, and is no part of the tab's name. */
	readonly sign?: ComponentChildren;
	/** Stands behind it, and is no part of the name either. */
	readonly badge?: ComponentChildren;
};

function follow_key(event: TargetedKeyboardEvent<HTMLDivElement>): void {
	const tabs = event.currentTarget.querySelectorAll<HTMLElement>("[role=tab]");
	Arrow_keys.follow(event, [...tabs])?.click();
}

export function Tab_bar<Item>({
	name,
	class: look,
	tabs,
	current,
	select,
	close,
}: {
	name: string;
	class?: string;
	tabs: readonly tab<Item>[];
	current: Item | undefined;
	select: (item: Item) => void;
	/** Without it, the tabs stay. */
	close?: (item: Item) => void;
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
			{tabs.map(({ item, label, title, sign, badge }) => {
				const is_current = item === current;
				const tabIndex = is_current ? 0 : -1;
				return (
					<div
						key={label}
						role="presentation"
						ref={is_current ? current_tab : undefined}
					>
						<button
							type="button"
							role="tab"
							aria-selected={is_current}
							tabIndex={tabIndex}
							title={title}
							onClick={() => select(item)}
						>
							{sign}
							<span class="cut">{label}</span>
							{badge}
						</button>
						{close && (
							<button
								type="button"
								aria-label={`Close ${label}`}
								tabIndex={tabIndex}
								onClick={() => close(item)}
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
