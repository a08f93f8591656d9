/**
 * Operations on maps for callers that carry parameters and an error collector
 * along. The `monadic_` ones hand both to the caller's function; those ending in
 * `_with_logs` also report misuse.
 */
import type * as Balanced_map from "./balanced_map.ts";
import type * as Balanced_set from "./balanced_set.ts";
import * as Balanced_tree from "./balanced_tree.ts";
import * as Failure from "./failure.ts";

/**
 * Wraps the operations of a plain map so that `parameters` and `error` reach the caller's
 * functions unchanged at each step. Results come back bare, without the collector, so whatever is
 * to be noted in `error` has to be noted in that object itself. The `monadic_` folds do the
 * threading, and the fold and iteration twins with logs delegate to them. Where misuse can be
 * recognised from the result or from a key bound on one side only, it goes to `report`, and the
 * operation still returns a usable value.
 */
type t<K, D> = Balanced_map.t<K, D>;
type warn<P, E> = Balanced_tree.warn<P, E>;

const { report, silent } = Balanced_tree;

/**
 * Returns nothing, so callers go on with their own fallback after the report. `operation` names
 * the map function the caller asked for.
 */
const report_missing = <P, E>(
	warn: warn<P, E>,
	parameters: P,
	error: E,
	operation: string,
): void => {
	// Made here but not thrown: it is handed to `report` as a value.
	const exception = new Failure.Not_found(operation);
	report(warn, parameters, error, exception, "the key is not bound");
};

/**
 * The key type and the handling of keys come from `plain` alone. The functions below keep no state
 * of their own, so one result can serve any number of maps made with the same operations.
 */
export function Make<K>(plain: Balanced_map.operations<K>) {
	/** What is done with a key, its data and the result so far. */
	type step<P, E, D extends readonly unknown[], A> = (
		parameters: P,
		error: E,
		key: K,
		...data_and_acc: [...D, A]
	) => A;

	const monadic_fold = <P, E, D, A>(
		parameters: P,
		error: E,
		f: step<P, E, [D], A>,
		m: t<K, D>,
		acc: A,
	): A =>
		plain.fold(
			(key, data, acc) => f(parameters, error, key, data, acc),
			m,
			acc,
		);

	// The function for keys bound in both maps comes first here, as in `plain.fold2`, whereas
	// `fold2_with_logs` takes it last. Mind the order when passing functions from one to the
	// other.
	const monadic_fold2 = <P, E, D1, D2, A>(
		parameters: P,
		error: E,
		both: step<P, E, [D1, D2], A>,
		only1: step<P, E, [D1], A>,
		only2: step<P, E, [D2], A>,
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
	): A =>
		plain.fold2(
			(key, a: D1, b: D2, acc) => both(parameters, error, key, a, b, acc),
			(key, a, acc) => only1(parameters, error, key, a, acc),
			(key, b, acc) => only2(parameters, error, key, b, acc),
			m1,
			m2,
			acc,
		);

	// There is no function for keys bound in only one of the maps, so such keys can't contribute
	// to the result.
	const monadic_fold2_sparse = <P, E, D1, D2, A>(
		parameters: P,
		error: E,
		f: step<P, E, [D1, D2], A>,
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
	): A =>
		plain.fold2_sparse(
			(key, a, b, acc) => f(parameters, error, key, a, b, acc),
			m1,
			m2,
			acc,
		);

	// A fold whose accumulator carries nothing. `f` is passed on as it is and so receives the
	// accumulator as an extra last argument, which a function of five parameters ignores.
	const monadic_iter2_sparse = <P, E, D1, D2>(
		parameters: P,
		error: E,
		f: (parameters: P, error: E, key: K, data1: D1, data2: D2) => void,
		m1: t<K, D1>,
		m2: t<K, D2>,
	): void => monadic_fold2_sparse(parameters, error, f, m1, m2, undefined);

	const monadic_fold_restriction = <P, E, D, A>(
		parameters: P,
		error: E,
		f: step<P, E, [D], A>,
		s: Balanced_set.t<K>,
		m: t<K, D>,
		acc: A,
	): A =>
		plain.fold_restriction(
			(key, data, acc) => f(parameters, error, key, data, acc),
			s,
			m,
			acc,
		);

	// Twins that report

	function add_with_logs<P, E, D>(
		warn: warn<P, E>,
		parameters: P,
		error: E,
		key: K,
		data: D,
		m: t<K, D>,
	): t<K, D> {
		const added = plain.add(key, data, m);
		// Binding a key anew leaves the size as it was: with 3 bindings, a bound key gives 3 again
		// and is reported, a new one gives 4. The map from `plain.add` is returned in both cases.
		if (added.size === m.size) {
			const exception = new Failure.Failure("Map.add");
			report(warn, parameters, error, exception, "the key is already bound");
		}
		return added;
	}

	function remove_with_logs<P, E, D>(
		warn: warn<P, E>,
		parameters: P,
		error: E,
		key: K,
		m: t<K, D>,
	): t<K, D> {
		const rest = plain.remove(key, m);
		// Rests on `plain.remove` handing back the very same map when the key isn't bound. If it
		// built an equal copy instead, the missing key would go unnoticed.
		if (rest === m) {
			const exception = new Failure.Failure("Map.remove");
			report(warn, parameters, error, exception, "the key is not bound");
		}
		return rest;
	}

	function find_default_with_logs<P, E, D>(
		warn: warn<P, E>,
		parameters: P,
		error: E,
		otherwise: D,
		key: K,
		m: t<K, D>,
	): D {
		const found = plain.find_default(otherwise, key, m);
		// Getting the default back doesn't prove that the key is missing, since it may be bound to
		// that same value. Only in this case is the second lookup with `mem` needed.
		if (found === otherwise && !plain.mem(key, m))
			report_missing(warn, parameters, error, "Map.find");
		return found;
	}

	// With `undefined` as the default, a key bound to `undefined` gives the same result as a
	// missing one, but only the missing one is reported.
	const find_option_with_logs = <P, E, D>(
		warn: warn<P, E>,
		parameters: P,
		error: E,
		key: K,
		m: t<K, D | undefined>,
	): D | undefined =>
		find_default_with_logs(warn, parameters, error, undefined, key, m);

	const map_with_logs = <P, E, A, B>(
		_warn: warn<P, E>,
		parameters: P,
		error: E,
		f: (parameters: P, error: E, data: A) => B,
		m: t<K, A>,
	): t<K, B> => plain.map((data) => f(parameters, error, data), m);

	// The functions given to `combine` differ in kind: the first gets single data of `m1`, the
	// second a whole part of `m2`, which therefore has to be mapped over.
	const map2_with_logs = <P, E, A, B, C>(
		_warn: warn<P, E>,
		parameters: P,
		error: E,
		only1: (parameters: P, error: E, data1: A) => C,
		only2: (parameters: P, error: E, data2: B) => C,
		both: (parameters: P, error: E, data1: A, data2: B) => C,
		m1: t<K, A>,
		m2: t<K, B>,
	): t<K, C> =>
		plain.combine(
			(data1) => only1(parameters, error, data1),
			(part) => plain.map((data2) => only2(parameters, error, data2), part),
			(data1, data2) => both(parameters, error, data1, data2),
			m1,
			m2,
		);

	/** For maps that should have the same keys. */
	function map2z_with_logs<P, E, D>(
		warn: warn<P, E>,
		parameters: P,
		error: E,
		both: (parameters: P, error: E, data1: D, data2: D) => D,
		m1: t<K, D>,
		m2: t<K, D>,
	): t<K, D> {
		// One function serves both sides because the maps share their data type. The datum found
		// on one side is kept as it is, so a key missing from the other map is reported but not
		// lost.
		const only = (parameters: P, error: E, data: D): D => {
			report_missing(warn, parameters, error, "Map.map2z");
			return data;
		};
		return map2_with_logs(warn, parameters, error, only, only, both, m1, m2);
	}

	const fold2_with_logs = <P, E, D1, D2, A>(
		_warn: warn<P, E>,
		parameters: P,
		error: E,
		only1: step<P, E, [D1], A>,
		only2: step<P, E, [D2], A>,
		both: step<P, E, [D1, D2], A>,
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
	): A => monadic_fold2(parameters, error, both, only1, only2, m1, m2, acc);

	/** For maps that should have the same keys. */
	function fold2z_with_logs<P, E, D1, D2, A>(
		warn: warn<P, E>,
		parameters: P,
		error: E,
		both: step<P, E, [D1, D2], A>,
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
	): A {
		// Leaves the accumulator untouched, so a key bound on one side only is reported and
		// contributes nothing, unlike in `map2z_with_logs`, where its datum survives. Typing the
		// datum as `unknown` lets the function stand for either map.
		const only: step<P, E, [unknown], A> = (parameters, error, _, __, acc) => {
			report_missing(warn, parameters, error, "Map.fold2z");
			return acc;
		};
		return monadic_fold2(parameters, error, both, only, only, m1, m2, acc);
	}

	const fold2_sparse_with_logs = <P, E, D1, D2, A>(
		_warn: warn<P, E>,
		parameters: P,
		error: E,
		f: step<P, E, [D1, D2], A>,
		m1: t<K, D1>,
		m2: t<K, D2>,
		acc: A,
	): A => monadic_fold2_sparse(parameters, error, f, m1, m2, acc);

	const iter2_sparse_with_logs = <P, E, D1, D2>(
		_warn: warn<P, E>,
		parameters: P,
		error: E,
		f: (parameters: P, error: E, key: K, data1: D1, data2: D2) => void,
		m1: t<K, D1>,
		m2: t<K, D2>,
	): void => monadic_iter2_sparse(parameters, error, f, m1, m2);

	// The functions passed to `silent` take neither `parameters` nor `error` in their own argument
	// lists, in contrast to the ones defined above.
	return {
		monadic_fold,
		monadic_fold2,
		monadic_fold2_sparse,
		monadic_iter2_sparse,
		monadic_fold_restriction,

		add_with_logs,
		remove_with_logs,
		find_option_with_logs,
		find_default_with_logs,
		map_with_logs,
		map2_with_logs,
		map2z_with_logs,
		fold2_with_logs,
		fold2z_with_logs,
		fold2_sparse_with_logs,
		iter2_sparse_with_logs,
		add_while_testing_freshness: silent(<D>(key: K, data: D, m: t<K, D>) => {
			// The same size test as in `add_with_logs`, but the outcome is returned to the caller
			// as `fresh` rather than reported.
			const map = plain.add(key, data, m);
			return { fresh: map.size > m.size, map };
		}),
		remove_while_testing_existence: silent(<D>(key: K, m: t<K, D>) => {
			// Compares identity as `remove_with_logs` does, and so depends on the same behaviour
			// of `plain.remove`.
			const map = plain.remove(key, m);
			return { existed: map !== m, map };
		}),
		fold_restriction_with_logs: silent(plain.fold_restriction),
		fold_restriction_with_missing: silent(plain.fold_elements),
		balance_with_logs: silent(Balanced_tree.balance),
		extract_min_binding_with_logs: silent(plain.extract_min_binding),
		merge_with_logs: silent(plain.merge),
		join_with_logs: silent(plain.join),
		split_with_logs: silent(plain.split),
		union_with_logs: silent(plain.union),
		update_with_logs: silent(plain.update),
		diff_with_logs: silent(plain.diff),
		diff_pred_with_logs: silent(plain.diff_pred),
	};
}
