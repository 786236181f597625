export { installOrgFetch } from './orgFetch.ts'
