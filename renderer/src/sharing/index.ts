// What other areas use of sharing.
export { useShareLinkStore } from './links/shareLinksStore.ts'
export { publicAddress } from './links/shareServiceClient.ts'
export { captureDeskShareSnapshot, captureDocumentShareSnapshot } from './links/snapshots.ts'
export { inviteContact, shareDeskWithContact } from './people/reachPerson.ts'
export { readDeskAccess, removeDeskPerson, shareDeskLive } from './people/shareDesk.ts'
