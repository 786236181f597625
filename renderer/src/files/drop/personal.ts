// Files of the user's own drive on a desk that others see: they would find the widget and nothing behind it.
import type { FileRef } from '../../../../shared/interchange/fileDrag.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { scheduleChangeNotice } from '../../lib/storeKit/changeNotice.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useFilesViewStore } from '../store/filesView.ts'

const UNAVAILABLE = 'Single files cannot be shared with the people on a desk yet.'
const USE_A_COPY = 'Give them a copy instead.'
const LIVE_DESK = 'This desk is shared live and has no drive of its own that could hold a copy.'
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

/** What is to be placed after all; null when the user would rather not. */
export async function settlePersonalFiles(refs: readonly FileRef[], taskId: string): Promise<readonly FileRef[] | null> {
  const desk = useNodeStore.getState().nodes.find(({ id }) => id === taskId)
  const isLive = !!desk?.sharedRootId
  if (!desk || (!isLive && isPersonalOrg(desk.orgId))) return refs
  const own = refs.filter(({ orgId }) => isPersonalOrg(orgId ?? useOrgStore.getState().activeOrgId))
  const [first] = own
  if (!first) return refs

  const isOne = own.length === 1
  const cannotCopy = isLive ? LIVE_DESK : own.some(({ kind }) => kind !== 'file') ? ONLY_FILES : null
  const share = { disabled: true, hint: cannotCopy ? UNAVAILABLE : `${UNAVAILABLE} ${USE_A_COPY}` }
  const answer = await askToChoose({
    title: isOne ? 'Share this file with the desk?' : 'Share these files with the desk?',
    body: `${isOne ? `“${first.name}” is` : `${own.length} of these are`} in your Personal drive, so people on this shared desk cannot open ${isOne ? 'it' : 'them'}.`,
    choices: [
      { value: 'view', label: 'Share: they can view it', ...share },
      { value: 'edit', label: 'Share: they can edit it', ...share },
      {
        value: 'copy',
        label: 'Give them a copy',
        hint: cannotCopy ?? 'A copy goes into this desk’s workspace drive and is placed here.',
        disabled: !!cannotCopy,
      },
      { value: 'own', label: 'Place it for me only', hint: 'Only you will be able to open it.' },
    ],
  })
  if (answer !== 'copy') return answer ? refs : null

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
