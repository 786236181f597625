// What reaches the window from outside. Always first the subscription, then the call for what waited, so that nothing falls between.
import { api } from '../../lib/api/index.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { takeOpenedFiles } from './openedFiles.ts'

export async function receiveMarkdownFiles() {
  const open = (path: unknown) => {
    if (typeof path === 'string' && path) useViewStore.getState().go({ kind: 'mdext', path })
  }
  api.mdext.onIncomingPath(open)
  open(await api.mdext.getPending())
}

export function receiveOutsideChanges() {
  api.widgets.onExternalChange(() => void useNodeStore.getState().refresh())
}

export async function receiveOpenedFiles() {
  api.ombrixFiles.onOpened(() => void takeOpenedFiles())
  await takeOpenedFiles()
}
