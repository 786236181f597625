// What other areas use of accounts.
export { ConfirmAddress } from './ConfirmAddress.tsx'
export { askToVerify, verifyingEnds } from './verifyStore.ts'
