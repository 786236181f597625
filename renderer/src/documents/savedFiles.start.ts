// Files that take a while to be made say so: a long text, or a book of slides.
import { api } from '../lib/api/index.ts'
import { showNotice, useNoticeStore, type WindowNotice } from '../lib/notice/notices.ts'

export function followFilesInTheMaking() {
  let shown: WindowNotice | null = null
  api.exportDoc.onMaking((fileName) => {
    if (fileName !== null) {
      shown = { text: `Saving “${fileName}”…`, icon: 'hourglass_empty' }
      showNotice(shown)
    } else useNoticeStore.getState().clear(shown)
  })
}
