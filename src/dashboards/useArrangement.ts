import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { keyOfServer } from '@/core/servers/keyOfServer'
import { storedJson } from '@/core/values/storedJson'
import { clampSize } from './grid/cardLayout'
import { inOrder, movedBeside, renewedOrder } from './grid/cardOrder'
import type { ListedServer } from './useServerLists'

interface Card {
  /** Tells cards apart, whatever their names hold. */
  key: string
  listed: ListedServer
  size: number
}

interface ArrangementOptions {
  servers: Readonly<Ref<readonly ListedServer[]>>
  /** What names a server in the stored order and sizes. */
  nameOf: (listed: ListedServer) => string
  order: Ref<readonly string[]>
  /** An agent has told its servers: only then can any be gone. */
  hasTold: () => boolean
  /** A server that isn't there may come back with its agent. */
  isAwaited: (name: string) => boolean
  sizesKey: string
  viewKey: string
}

/** How the operator arranges a dashboard: the order of its cards, their sizes, and whether they are rows. */
export function useArrangement({ servers, nameOf, order, hasTold, isAwaited, ...keys }: ArrangementOptions) {
  const storedSizes = storedJson<Record<string, number>>(keys.sizesKey, {})
  const sizes = shallowRef(storedSizes.read())
  const view = ref(localStorage.getItem(keys.viewKey) || 'grid')

  const cards = computed(() =>
    inOrder(servers.value, order.value, nameOf).map(listed => ({
      key: keyOfServer(listed.agent, listed.server),
      listed,
      size: clampSize(sizes.value[nameOf(listed)]),
    })),
  )

  watch(
    [servers, hasTold],
    () => {
      // Until the operator has moved a card, they stand as their agents do, and nothing is stored.
      if (order.value.length === 0 || !hasTold() || servers.value.length === 0) return
      const renewed = renewedOrder(order.value, servers.value.map(nameOf), isAwaited)
      if (renewed.join('\n') !== order.value.join('\n')) order.value = renewed
    },
    { immediate: true },
  )

  function move(card: Card, neighbour: Card, side: 'before' | 'after') {
    // Until now the cards may have stood as their agents name them.
    const present = renewedOrder(
      order.value,
      cards.value.map(({ listed }) => nameOf(listed)),
      isAwaited,
    )
    order.value = movedBeside(present, nameOf(card.listed), nameOf(neighbour.listed), side)
  }

  function resize({ listed }: Card, size: number) {
    sizes.value = { ...storedSizes.read(), [nameOf(listed)]: clampSize(size) }
    storedSizes.write(sizes.value)
  }

  function show(chosen: 'grid' | 'list') {
    view.value = chosen
    localStorage.setItem(keys.viewKey, chosen)
  }

  return { cards, view, move, resize, show }
}
