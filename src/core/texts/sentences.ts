/** Texts one after the other, each but the last with a full stop unless it has an end of its own. */
export const joinSentences = (...texts: (string | undefined)[]) =>
  texts
    .filter(text => !!text)
    .map((text, place, all) => (place === all.length - 1 || /[.:!?…。！？]$/.test(text!) ? text : `${text}.`))
    .join(' ')
