// What other areas use of sharing.
export { useShareLinkStore } from './links/shareLinksStore.ts'
