// Offers a text to the user as a file.
// biome-ignore lint/correctness/noUnusedVariables: the page calls it
function saveFile(text, type, name) {
	const link = document.createElement("a");
	link.href = URL.createObjectURL(new Blob([text], { type }));
	link.download = name;
	link.click();
	URL.revokeObjectURL(link.href);
}
