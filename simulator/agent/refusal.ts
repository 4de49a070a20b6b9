/** Thrown by an action: the agent answers with `status` "error". */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    readonly details?: string,
    /** Further members of the error reply, such as `parameters`. */
    readonly more: object = {},
  ) {
    super(`${code}: ${details ?? ''}`)
  }
}
