import '@/frame/theme.css'
import { createApp } from 'vue'
import { initializeLanguage, textsPlugin } from '@/core/texts/texts'
import Gallery from './Gallery.vue'

await initializeLanguage()
createApp(Gallery).use(textsPlugin).mount('#app')
