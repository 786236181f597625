export { mailDate } from './dates.ts'
export { useMailTagStore } from './store/tagStore.ts'
