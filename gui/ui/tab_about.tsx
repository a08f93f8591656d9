/** What this program is, and what it stands on. */
import {
	dependencies,
	description,
	license,
	version,
} from "../../package.json";

/** `npm` calls it so if nobody but the makers may pass the program on. */
const none = "UNLICENSED";

export const Tab_about = () => (
	<div class="view">
		<article class="about">
			<h1>The Duvov Language</h1>
			<p>{description}.</p>
			<p>Version {version}</p>
			<p>
				{license === none
					? "All rights reserved: no licence to copy or change it has been granted."
					: `Licence: ${license}`}
			</p>
			<h2>Libraries</h2>
			<p>
				It stands on the work of others, under{" "}
				<Link address="licences.txt">these licences</Link>:
			</p>
			<ul>
				{Object.keys(dependencies).map((name) => (
					<li key={name}>
						<Link address={`https://www.npmjs.com/package/${name}`}>
							{name}
						</Link>
					</li>
				))}
			</ul>
		</article>
	</div>
);

/** The page itself stays, with all that is open in it. */
const Link = ({ address, children }: { address: string; children: string }) => (
	<a href={address} target="_blank" rel="noreferrer">
		{children}
	</a>
);
