/** What is being printed, line by line. Who looks at the last line sees those that come. */
import { useLayoutEffect, useRef } from "preact/hooks";

export function Lines({
	name,
	lines,
}: {
	name: string;
	lines: readonly string[];
}) {
	const box = useRef<HTMLPreElement>(null);
	const is_at_end = useRef(true);
	useLayoutEffect(() => {
		if (is_at_end.current) box.current?.scrollTo(0, box.current.scrollHeight);
	}, [lines]);
	return (
		<pre
			role="log"
			class="printed code"
			ref={box}
			// biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
			tabIndex={0}
			aria-label={name}
			onScroll={({ currentTarget }) => {
				const { scrollTop, scrollHeight, clientHeight } = currentTarget;
				is_at_end.current = scrollTop + clientHeight >= scrollHeight - 1;
			}}
		>
			{lines.join("\n")}
		</pre>
	);
}
