export { addressOf, looksLikeAddress, splitAddresses } from '../../../../shared/mail/addresses.ts'
