/** Parameters as the action explorer holds them: by the flat names that the agent declares, such as `servers[0].name`. */
export interface ActionArguments {
  required: Record<string, unknown>
  optional: Record<string, unknown>
}

const MOST_LIST_ITEMS = 1_000
const UNSAFE_NAMES = ['__proto__', 'constructor', 'prototype']

/**
 * What is sent for an action: every required parameter, and the optional ones that are set. Throws for a name that can't
 * be sent.
 */
export function actionParameters({ required, optional }: ActionArguments) {
  const parameters: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(required)) place(parameters, name, value)
  for (const [name, value] of Object.entries(optional)) if (value) place(parameters, name, value)
  return parameters
}

/** `a[0].b` leads to `b` of the first item of `a`. An empty segment counts as 0. */
function place(root: Record<string, unknown>, name: string, value: unknown) {
  const path = name.replace(/\[(\w+)\]/g, '.$1').split('.')
  if (path.some(isUnsafe)) throw new Error(`A parameter can't be called "${name}"`)

  let holder: Record<string | number, unknown> = root
  path.forEach((segment, depth) => {
    const key = isIndex(segment) ? Number(segment) : segment
    const next = path[depth + 1]
    if (next === undefined) holder[key] = value
    else {
      const held = Object.hasOwn(holder, key) ? holder[key] : undefined
      if (typeof held !== 'object' || held === null) holder[key] = isIndex(next) ? [] : {}
      holder = holder[key] as typeof holder
    }
  })
}

const isIndex = (segment: string) => !Number.isNaN(Number(segment))

function isUnsafe(segment: string) {
  if (!isIndex(segment)) return UNSAFE_NAMES.includes(segment)
  const index = Number(segment)
  return !Number.isInteger(index) || index < 0 || index >= MOST_LIST_ITEMS
}
