export { followAttention } from './returning/attention.ts'
