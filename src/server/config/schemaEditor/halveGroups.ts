import type { ConfigParameterGroup } from '../schemas/gameConfigSchema'

/**
 * Two columns in the groups' order, parted where their parameters are halved best. Those that don't show count too, so
 * that no group changes sides while the operator edits.
 */
export function halveGroups(groups: ConfigParameterGroup[]): ConfigParameterGroup[][] {
  const count = (some: ConfigParameterGroup[]) =>
    some.reduce((sum, group) => sum + group.parameters.length, 0)
  const surplus = (at: number) => Math.abs(count(groups.slice(0, at)) - count(groups.slice(at)))
  const cuts = groups.map((_, at) => at + 1)
  const best = cuts.reduce((one, other) => (surplus(other) < surplus(one) ? other : one), 1)
  return [groups.slice(0, best), groups.slice(best)].filter(column => column.length)
}
