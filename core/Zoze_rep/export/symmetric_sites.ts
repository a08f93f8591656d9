/** The sites that nothing tells apart, for whoever has compiled a model without mistakes. */
import type * as Analyser_requests from "../../api/analyser_requests.ts";
import type * as Public_data from "../../api/public_data.ts";
import type * as LDuvov_compiler from "../../compiler/lDuvov_compiler.ts";
import * as Symmetries from "../symmetries/symmetries.ts";
import * as Symmetries_sig from "../symmetries/symmetries_sig.ts";
import type * as Witnesses from "../symmetries/witnesses.ts";

/** Only sites that may be the same in the contact map of this accuracy are compared. */
export const get_symmetric_sites = (
	{ get_contact_map }: Pick<Analyser_requests.results, "get_contact_map">,
	compiled: LDuvov_compiler.compiled,
	accuracy?: Public_data.accuracy_level,
	rate_convention?: Witnesses.rate_convention,
): readonly Symmetries_sig.site_partition[] =>
	Symmetries.detect_symmetries(
		compiled,
		get_contact_map(accuracy).map,
		rate_convention,
	);

export const { print } = Symmetries_sig;
