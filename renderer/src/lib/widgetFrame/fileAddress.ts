export { fileAddressOf } from '../../../../shared/fileAddress.ts'
