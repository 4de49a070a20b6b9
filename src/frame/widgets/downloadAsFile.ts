export { downloadAsFile } from '@/core/transfers/downloadAsFile'
