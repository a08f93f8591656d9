/** Which version of the tools this is. */
import { version } from "../../package.json";

/** An archive made from the repository has the names of its revision here. */
const raw_version_string = "$Format:%D$";

const extract_tag_re = /tag: ([^,]*)/;

export const version_of = (revision_names: string): string =>
	extract_tag_re.exec(revision_names)?.[1] ?? version;

export const version_string = version_of(raw_version_string);
export const version_msg = `Duvov Simulator: ${version_string}`;
export const version_zoze_full_name = `Duvov Static Analyzer (${version_string})`;
export const version_odri_full_name = `Odri (${version_string})`;
