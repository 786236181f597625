export { writeMail } from './compose/writeMail.ts'
export { mailDate } from './dates.ts'
export { useMailTagStore } from './store/tagStore.ts'
