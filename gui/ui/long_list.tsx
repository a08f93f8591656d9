/**
 * A list that may have thousands of items. The page would stand still while it puts all of
 * them in their places, so the first ones are there at once, and others when somebody asks.
 */
import { useSignal } from "@preact/signals";
import type { ComponentChildren, HTMLAttributes } from "preact";
import { useRef } from "preact/hooks";

const first_shown = 200;

/** Each time that somebody asks, there are so many times more. */
const growth = 5;

export function Long_list<Item>({
	items,
	children,
	...list
}: {
	items: readonly Item[];
	children: (item: Item, place: number) => ComponentChildren;
} & Omit<HTMLAttributes<HTMLUListElement>, "children">) {
	const most = useSignal(first_shown);
	const more = useRef<HTMLLIElement>(null);
	const rest = items.length - most.value;
	return (
		<ul {...list}>
			{items.slice(0, most.value).map((item, place) => (
				<li key={place}>{children(item, place)}</li>
			))}
			{rest > 0 && (
				<li ref={more}>
					<button
						type="button"
						class="quiet"
						onClick={() => {
							// From the last one, the keyboard leads on to the new ones.
							more.current?.previousElementSibling
								?.querySelector("button")
								?.focus();
							most.value *= growth;
						}}
					>
						Show more of the other {rest}
					</button>
				</li>
			)}
		</ul>
	);
}
