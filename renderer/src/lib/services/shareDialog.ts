// Opens the dialog that makes a public link to something. Sharing provides it.
import { showNotice } from '../notice/notices.ts'

export interface ShareSubject {
  kind: 'folder' | 'task'
  id: string
  title: string
}
type OpenDialog = (subject: ShareSubject) => void
let openDialog: OpenDialog | null = null

export function provideShareDialog(open: OpenDialog) {
  openDialog = open
}

export function openShareDialog(subject: ShareSubject) {
  if (openDialog) openDialog(subject)
  else showNotice({ text: `Links to “${subject.title}” cannot be made yet. It stays private.`, icon: 'link_off' })
}
