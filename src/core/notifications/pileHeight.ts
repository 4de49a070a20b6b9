import { ref } from 'vue'

/** How much of the sidebar's end the messages cover; its list scrolls out from under them. */
export const pileHeightPx = ref(0)
