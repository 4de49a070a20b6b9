import type { Ref } from 'vue'

interface OrderTools {
  /** The names of the cards as they stand on screen. */
  shown: () => readonly string[]
  agents: () => { name: string; serverCount: number; serverIds: string[] }[]
  order: Ref<readonly string[]>
  forget: () => void
}

declare global {
  var resetControlCenterOrder: () => void
  var debugControlCenterDuplicates: () => void
  var cleanControlCenterOrder: () => void
}

/**
 * For the developer tools, when the order of somebody's cards is in question. A later opening of the screen replaces
 * them.
 */
export function installOrderTools({ shown, agents, order, forget }: OrderTools) {
  globalThis.resetControlCenterOrder = forget

  globalThis.debugControlCenterDuplicates = () => {
    const names = shown()
    console.log('🔍 Duplicate Analysis:', {
      flattenedServerCount: names.length,
      uniqueFlattenedKeys: new Set(names).size,
      flattenedDuplicates: repeated(names),
      serverOrderLength: order.value.length,
      uniqueOrderKeys: new Set(order.value).size,
      orderDuplicates: repeated(order.value),
      orderedServerCount: names.length,
      agents: agents(),
    })
  }

  globalThis.cleanControlCenterOrder = () => {
    order.value = [...new Set(order.value)]
    console.log('🧹 Cleaned server order and saved')
  }
}

function repeated(names: readonly string[]): [string, number][] {
  const counts = new Map<string, number>()
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1)
  return [...counts].filter(([, count]) => count > 1)
}
