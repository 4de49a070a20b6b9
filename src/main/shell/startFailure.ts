/** The manager can't start, and whoever starts it can mend that: the message says in a sentence what is wrong. */
export class StartFailure extends Error {}
