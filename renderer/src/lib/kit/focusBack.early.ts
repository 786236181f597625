export { followLeaving } from './focusBack.ts'
