// What other areas use of accounts.
export { askToVerify } from './verifyStore.ts'
