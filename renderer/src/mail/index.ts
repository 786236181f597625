export { writeMail } from './compose/writeMail.ts'
export { mailDate } from './dates.ts'
export { LinkedText } from './reading/LinkedText.tsx'
export { useMailTagStore } from './store/tagStore.ts'
