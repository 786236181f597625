export { endLastVisit } from './contextHealth.ts'
