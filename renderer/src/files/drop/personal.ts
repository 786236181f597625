// Files of the user's own drive on a desk that others see. A desk shared live takes them along, if the user wants that; on a desk of the
// workspace others would find the widget and nothing behind it.
import type { FileRef } from '../../../../shared/interchange/fileDrag.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { MAX_SYNCED_FILE_BYTES } from '../../../../shared/records/file.ts'
import { staysWithOwner } from '../../../../shared/sync/sharedFiles.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { scheduleChangeNotice } from '../../lib/storeKit/changeNotice.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useFilesViewStore } from '../store/filesView.ts'
import { sizeLabel } from '../store/kinds.ts'

const UNAVAILABLE = 'What lies in your Personal drive opens only for you.'
const USE_A_COPY = 'Give them a copy instead.'
const STAYS = `Folders, programs, web pages and files over ${sizeLabel(MAX_SYNCED_FILE_BYTES)} are not passed on.`
const FIXED = 'They can save a file and change their own copy, not this one.'
const DOCUMENTS = 'A document on this desk is open to everybody who may change the desk.'
const LIVE_DESK = 'This desk is shared live and has no drive of its own that could hold a copy.'
const ONLY_YOU = 'Only you will be able to open it.'
const ONLY_FILES = 'Only files can be copied, not folders and documents.'
const NOT_HERE = "This file's contents are not on this device yet, so it could not be copied."

async function copyToDrive(ref: FileRef): Promise<FileRef | null> {
  const read = await api.files.read(ref.entryId).catch(() => null)
  if (!read) return null
  const mimeType = read.mimeType ?? ref.mimeType ?? 'application/octet-stream'
  const copy = await api.files
    .ingestBuffer({ buffer: read.buffer, originalName: ref.name, mimeType, parentId: null })
    .catch((error: unknown) => console.error('[files] a copy for a shared desk was not made:', error))
  return copy ? { ...ref, entryId: copy.id, mimeType, sizeBytes: copy.sizeBytes, orgId: useOrgStore.getState().activeOrgId } : null
}

/** What the people of a live desk can do with these; documents belong to the desk they stand on. */
function liveChoices(own: readonly FileRef[]) {
  const isOpen = own.some(({ kind }) => kind === 'doc')
  const travels = own.some(({ kind, name, ext = '', sizeBytes = 0 }) => kind === 'file' && !staysWithOwner({ name, ext, size: sizeBytes }))
  return {
    view: { disabled: isOpen || !travels, hint: isOpen ? DOCUMENTS : travels ? 'Everybody on this desk can open and save it.' : STAYS },
    edit: { disabled: !isOpen, hint: isOpen ? DOCUMENTS : FIXED },
    own: { disabled: isOpen, hint: isOpen ? DOCUMENTS : ONLY_YOU },
  }
}

/** What is to be placed after all; null when the user would rather not. */
export async function settlePersonalFiles(refs: readonly FileRef[], taskId: string): Promise<readonly FileRef[] | null> {
  const desk = useNodeStore.getState().nodes.find(({ id }) => id === taskId)
  const root = desk?.sharedRootId
  const isLive = !!root
  if (!desk || (!isLive && isPersonalOrg(desk.orgId))) return refs
  const own = refs.filter(({ orgId }) => isPersonalOrg(orgId ?? useOrgStore.getState().activeOrgId))
  const [first] = own
  if (!first) return refs

  const isOne = own.length === 1
  const cannotCopy = isLive ? LIVE_DESK : own.some(({ kind }) => kind !== 'file') ? ONLY_FILES : null
  const share = { disabled: true, hint: cannotCopy ? UNAVAILABLE : `${UNAVAILABLE} ${USE_A_COPY}` }
  const { view, edit, own: alone } = isLive ? liveChoices(own) : { view: share, edit: share, own: { hint: ONLY_YOU } }
  const answer = await askToChoose({
    title: isOne ? 'Share this file with the desk?' : 'Share these files with the desk?',
    body: `${isOne ? `“${first.name}” is` : `${own.length} of these are`} in your Personal drive, so people on this shared desk cannot open ${isOne ? 'it' : 'them'}.`,
    choices: [
      { value: 'view', label: 'Share: they can view it', ...view },
      { value: 'edit', label: 'Share: they can edit it', ...edit },
      {
        value: 'copy',
        label: 'Give them a copy',
        hint: cannotCopy ?? 'A copy goes into this desk’s workspace drive and is placed here.',
        disabled: !!cannotCopy,
      },
      { value: 'own', label: 'Place it for me only', ...alone },
    ],
  })
  if (!answer) return null
  if (answer !== 'copy') {
    const files = own.flatMap(({ kind, entryId }) => (kind === 'file' ? entryId : []))
    // Before the widget stands there, or the file would be on its way.
    if (root && files.length) await api.files.shareOnDesk(root, files, answer !== 'own')
    return refs
  }

  const placed: FileRef[] = []
  for (const ref of refs) {
    const fitting = own.includes(ref) ? await copyToDrive(ref) : ref
    if (fitting) placed.push(fitting)
  }
  scheduleChangeNotice()
  await useFilesViewStore.getState().refresh()
  if (placed.length < refs.length) showNotice({ text: NOT_HERE, icon: 'error' }, 10_000)
  return placed
}
