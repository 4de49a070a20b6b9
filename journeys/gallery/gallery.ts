import '@/frame/theme.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { initializeLanguage, textsPlugin } from '@/core/texts/texts'
import Gallery from './Gallery.vue'

await initializeLanguage()
createApp(Gallery).use(createPinia()).use(textsPlugin).mount('#app')
