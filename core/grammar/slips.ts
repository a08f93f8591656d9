/**
 * What people write who know other languages, and what this one has for it. It is
 * only looked up where a text can't be read, so the readers need not know of it.
 */
import * as Token from "./token.ts";

/** Stands where the reading ended, with a few tokens on either side. */
const here = "¦";

const label_quotes = "A label stands in single quotes: '$1'";
const text_quotes = 'A text stands in double quotes: "$1"';
const own_statement = "Each has a '%$1:' of its own";

/** `^` is the beginning of the statement. */
type slip = readonly [slip: RegExp, advice: string];

/** The first that fits counts. */
export const of_both: readonly slip[] = [
	// Statements
	[/^(agent|token|var|plot|obs|init|def|mod) ?¦/, "Did you mean '%$1:'?"],
	[/^¦--|¦#/, "A comment begins with //"],
	[/^(\w+) ?¦[\w:]/, label_quotes],
	[/^¦"([^"]*)"/, label_quotes],
	[/^'[^']*' ?¦:/, "No colon follows a label"],
	[/^(?:\w+|'[^']*') ?¦=/, "A variable is declared as in %var: 'k' 1"],
	[
		/(?:%var:|%obs:|\$UPDATE) ?(?:\w+|'[^']*') ?¦([=:,])/,
		"The value needs no '$1'",
	],
	[/%plot: ?'[^']*' ¦\|/, "What has a name is plotted by %obs:"],
	[/%obs: ?¦\|/, "What has no name is plotted by %plot:"],

	// Names
	[/%(?:var|obs): ?(\w+-\w+) ¦/, "With a '-' in it, a name needs quotes: '$1'"],
	[/(\w+)¦-(\w+)/, "A name has no '-' in it: $1_$2"],
	[/%(?:agent|token): ?(\w+)¦\/(\w+)/, "A name has no '/' in it: $1_$2"],
	[/%(?:agent|token): ?¦\d/, "A name begins with a letter"],
	[/¦(['"])[^'"]*\1 ?\(/, "The name of an agent has no quotes"],
	[/%token: ?¦['"]/, "The name of a token has no quotes"],
	[/%token: ?\w+ ?¦\(/, "A token has no parentheses"],
	[
		/(?:^|%(?:agent|token|var|obs): ?|[({,] ?)¦(do|set|until|repeat|alarm|inf|INF)\b/,
		"'$1' is a word of the language and can't be a name",
	],

	// Agents
	[/%agent: ?(\w+) ¦(\w+)/, "Sites stand in parentheses: $1($2)"],
	[
		/(?:%agent: ?|^(?:'[^']*' )?|-> |\), )([A-Za-z]\w*) ?¦[[{]/,
		"Sites stand in parentheses: $1(x)",
	],
	[
		/(?:%agent: ?|^(?:'[^']*' )?|\$(?:ADD|DEL) .* )([A-Za-z]\w*)¦(?:[,;]|$)/,
		"An agent without sites is written as $1()",
	],
	[
		/(?:-> |\)(?:,| \+) )([A-Za-z]\w*) ?¦(?:[,@]|<?->|$)/,
		"An agent without sites is written as $1(), a token behind a bar: | 1 $1",
	],

	// Several in one statement
	[/%(agent|token): ?(?:\w+\(.*\)|\w+) ¦\w/, own_statement],
	[/%(init): .*, ?¦\d/, own_statement],
	[/%(agent|token|var|plot|obs): (?:.*[)'|]|\w+) ?¦,/, own_statement],

	// Rules
	[
		/\|\w+ ?\([^|]*\) ?([-+]) ?¦\w+ ?\(/,
		"Each is counted by itself: |A()| $1 |B()|",
	],
	[/\) ?[-+]? ?¦[.;]? ?\w+ ?\(/, "Agents are separated by commas"],
	[/(?:^'[^']*'|^|->|,) ?¦\d+ ?\w+ ?\(/, "Two agents are written as A(), A()"],
	[/(?:^'[^']*'|->) ?¦0/, "'.' stands for nobody"],
	[/¦<?=>|¦<--|(?:\) ?-?|->) ?¦>/, "The arrows are -> and <->"],
	[/\) ?-? ?¦[\d.]+ \w/, "Tokens follow a bar: | 1 atp"],
	[/\) ?\+ ?¦([A-Za-z]\w*)/, "Tokens follow a bar: | 1 $1"],
	[
		/\| ?([A-Za-z]\w*) ?¦(?:[@,]|<?->)/,
		"The amount of a token comes first: 1 $1",
	],
	[
		/(?:%(?!mod)\w+: |@ )[^(]*(?:\(.*\))?[^(]*¦;/,
		"Only effects end with a ';'",
	],

	// Effects
	[
		/(?:do|;) (ADD|DEL|APPLY|UPDATE|SNAPSHOT|STOP|PRINTF?|TRACK|DIN)\b ?¦/i,
		"An effect begins with a '$': $$1",
	],
	[/\$(?:SNAPSHOT|STOP|PRINTF?) ?¦'([^']*)'/, text_quotes],
	[/\$(?:SNAPSHOT|STOP) (\w+) ?¦/, text_quotes],
	[/\$PRINTF? ("[^"]*") ¦/, "Pieces of a text are joined as in ($1 . [T])"],
	[/¦('[^']*') ?<-/, "A variable is changed by $UPDATE $1"],
	[
		/(?:do|;) (\w+) ?¦=/,
		"A variable is changed by $UPDATE $1 2, a token by $1 <- 2",
	],
	[
		/(?:do|;) (?:\w+ ?)?¦(?!\$)/,
		"Agents come by $ADD 1 A(), and go by $DEL 1 A()",
	],
	[/\$APPLY '[^']*' ¦/, "The rule itself stands there: $APPLY 1 A() -> ."],
	[/\$APPLY .*¦@/, "A rule that is applied has no rate"],

	// Expressions
	[/\|([A-Za-z]\w*)¦$/, "The amount of a token is written as |$1|"],
	[/=¦=/, "A single = compares"],
	[/<¦>/, "What differs is written as a != b"],
	[/¦and\b/, "Both is written as a > 1 && b > 1"],
	[/¦or\b/, "One of two is written as a > 1 || b > 1"],
	[/\bnot ¦/, "The opposite is written as [not] a > 1"],
	[/\bif ¦/, "A choice is written as a > b ? 1 : 0"],
	[/\*¦\*/, "A power is written as 2 ^ 3"],
	[/\d¦,\d/, "A number has no comma in it"],
	// Text from a paper has lost what stood higher, and taken as it is, 10-3 would be 7.
	[/\d ?¦[×·∙x] ?10[−–—-]/, "A power of ten is written as 1e-3"],
	[/\b10¦[−–—]\d/, "A power of ten is written as 1e-3, a minus as -"],
	[/\d¦[eE][−–—]\d/, "The minus is typed as -"],
	[/\d¦[A-Za-z]|\b\d+[A-Za-z]\w* ¦/, "A number has no unit"],
	[
		/(?:[-+*/^(,:=<>?@]|\$UPDATE|\$TRACK) ?¦"([^"]*)"/,
		"A name stands in single quotes: '$1'",
	],
	[/¦(min|max|mod) ?\(/, "It stands between two numbers: 1 [$1] 2"],
	[/¦(exp|log|sin|cos|tan|sqrt|int) ?\(/, "Functions have brackets: [$1] 2"],
	[/¦ln ?\(/, "The natural logarithm is [log] 2"],
	[/(?:%init:|\$ADD|\$DEL)[^;]*\* ?¦\w+ ?\(/, "No '*' stands before agents"],
	[
		/(?:%init:|\$ADD|\$DEL|\$APPLY)[^;]* ¦\w+ ?\(/,
		"How many there are comes first: 1 A()",
	],
	[/(?:[^\w) ]|%\w+: ?\w+) ?¦(\w+) ?\(/, "Agents are counted as in |$1()|"],
];

/** Here a statement ends with its line. */
export const of_older: readonly slip[] = [
	...of_both,
	[/^¦[-+*/^,|@)<>]/, "A line only goes on if the one before ends with a \\"],
];

/** With the sites as this syntax writes them. */
export const of_newer: readonly slip[] = [
	...of_both,
	[
		/%agent: .*\{¦\d/,
		"A state's name begins with a letter; a counter is declared as in {=0/+=5}",
	],
	[/\w\{¦[-+<>\d]/, "A counter is tested as in {=3}, and changed as in {+=1}"],
	[/\{(\w+) ?¦->? ?(\w+)/, "A change of state is written as {$1/$2}"],
	[/^[^%].*\w\{[A-Za-z]\w* ?¦[,\w]/, "A site has one state at a time"],
	[/\[[A-Za-z]\w* ¦[A-Za-z]/, "States stand in braces: {u}"],
	[/\w\([^)]*\w ?¦\(/, "A ')' ends an agent; states stand in braces: {u}"],
	[/\w\([^)]*\w ?¦[=~]/, "States and counters stand in braces: {u}, {=3}"],
	[/\w\([^)]*(?:\{|\w ?)¦[.!]/, "Bonds stand in brackets: [.], [1]"],
];

/** No slip is longer than this. */
const longest = 200;

/**
 * Ends the message about text that can't be read; empty if there is nothing to say.
 * `next` begins with the token at fault, and is empty where something is missing.
 */
export function advice(
	slips: readonly slip[],
	read: readonly Token.t[],
	next: readonly Token.t[],
): string {
	// A text without an end has swallowed what could tell.
	if (next[0]?.kind.startsWith("unterminated")) return "";
	const before = as_text(read, next[0]);
	const around =
		(before.length > longest ? `…${before.slice(-longest)}` : before) +
		here +
		as_text(next);
	for (const [slip, advice] of slips) {
		const found = slip.exec(around);
		if (found)
			return `. ${advice.replace(/\$(\d)/g, (_, group) => found[group])}`;
	}
	return "";
}

/** All blanks are alike, and comments are left out. */
function as_text(tokens: readonly Token.t[], end?: Token.t): string {
	let text = "";
	tokens.forEach((token, i) => {
		const next = tokens[i + 1] ?? end;
		text += token.text;
		if (next && next.line !== token.line) text += "\n";
		else if (next && !Token.is_joined(token, next)) text += " ";
	});
	return text;
}
