// What the service for sharing does for other screens. It provides both while it is there.
import type { SharedItem } from '../../../../shared/records/desk.ts'
import { showNotice } from '../notice/notices.ts'

export interface ShareSubject {
  /** A `folder` is a room; one of Files is a `docfolder`. */
  kind: 'folder' | 'task' | 'widget' | 'document' | 'docfolder' | 'file'
  id: string
  title: string
}
interface Sharing {
  /** Opens the dialog that makes a public link to something. */
  openDialog: (subject: ShareSubject) => void
  /** Puts what somebody shared into the list of shared things; fails with a whole sentence. */
  accept: (token: string) => Promise<SharedItem>
}
let sharing: Sharing | null = null

export function provideSharing(given: Sharing) {
  sharing = given
}

export function openShareDialog(subject: ShareSubject) {
  if (sharing) sharing.openDialog(subject)
  else
    showNotice({ text: `Sharing is still starting. Try again in a moment: “${subject.title}” stays private until then.`, icon: 'link_off' })
}

/** For the desk that is shown, whose menu answers. False when none is. */
export const requestDeskShare = (): boolean => !dispatchEvent(new Event('zv:open-share', { cancelable: true }))

export async function acceptShare(token: string): Promise<SharedItem> {
  if (!sharing) throw new Error('No sharing service is configured.')
  return sharing.accept(token)
}

let openItem: ((item: SharedItem) => Promise<void>) | null = null
export function provideSharedItems(open: (item: SharedItem) => Promise<void>): void {
  openItem = open
}
/** Accepts it, takes it into the workspace where that is allowed, and shows it. */
export async function openShare(token: string): Promise<void> {
  await openItem?.(await acceptShare(token))
}
