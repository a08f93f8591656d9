/** Ways for long work to let others go first, without losing more time than it has to. */

/**
 * For workers: messages that have come meanwhile are served. A timer would wait for some
 * milliseconds each time.
 */
export function between_messages(): () => Promise<void> {
	const { port1, port2 } = new MessageChannel();
	const waiting: (() => void)[] = [];
	port1.onmessage = () => waiting.shift()?.();
	return () =>
		new Promise((resolve) => {
			waiting.push(resolve);
			port2.postMessage(undefined);
		});
}

/**
 * For the page: every other time it may draw and take what the user types. A page that
 * nobody sees has nothing of it, and its timers are slow.
 */
export function between_events(): () => Promise<void> {
	const pause = between_messages();
	let is_turn_of_page = false;
	return () => {
		is_turn_of_page = !is_turn_of_page;
		return is_turn_of_page || document.hidden
			? pause()
			: new Promise((resolve) => setTimeout(resolve));
	};
}
