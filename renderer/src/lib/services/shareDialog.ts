// What the service for sharing does for other screens. It provides both while it is there.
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
  accept: (token: string) => Promise<unknown>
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

export async function acceptShare(token: string): Promise<void> {
  if (!sharing) throw new Error('No sharing service is configured.')
  await sharing.accept(token)
}
