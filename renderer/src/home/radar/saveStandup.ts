// Keeps a standup where the user wants it: as a note on a desk, or as a document.
import { api } from '../../lib/api/index.ts'
import { putOnDesk } from '../../lib/services/putOnDesk.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { type StandupCounts, standupCountsLine, standupTitle } from './standup.ts'

export interface StandupInput {
  narrative: string
  completed: readonly { title: string | null }[]
  counts: StandupCounts
  scope: 'personal' | 'team'
  dateLabel: string
}
export type SaveDestination =
  | { kind: 'desk'; deskId: string; deskTitle?: string }
  | { kind: 'new-room-desk'; roomName?: string; deskName?: string }
  | { kind: 'drive' }
  | { kind: 'drive-folder'; folderId: string; folderName?: string }
export interface SaveResult {
  ok: boolean
  message: string
  target?: { deskId: string } | { docId: string }
}

const NOTHING_NEW = 'Nothing new since the last digest.'
const HEADING = 'Completed since last time'
const titlesOf = ({ completed }: StandupInput) => completed.flatMap(({ title }) => title || [])

export function renderStandupMarkdown(input: StandupInput): string {
  const titles = titlesOf(input)
  const counts = standupCountsLine(input.counts)
  return [
    ...[`# ${standupTitle(input)}`, '', input.narrative.trim() || NOTHING_NEW],
    ...(titles.length ? ['', `## ${HEADING}`, ...titles.map((title) => `- ${title}`)] : []),
    ...(counts ? ['', `_${counts}._`] : []),
  ].join('\n')
}

export function buildStandupDocNodes(input: StandupInput) {
  const text = (words: string, ...marks: string[]) => ({
    type: 'text',
    text: words,
    ...(marks.length && { marks: marks.map((type) => ({ type })) }),
  })
  const heading = (level: number, words: string) => ({ type: 'heading', attrs: { level }, content: [text(words)] })
  const paragraph = (words: string, ...marks: string[]) => ({ type: 'paragraph', content: [text(words, ...marks)] })
  const titles = titlesOf(input)
  const counts = standupCountsLine(input.counts)
  const blocks = (input.narrative.trim() || NOTHING_NEW).split(/\n{2,}/).flatMap((block) => block.trim() || [])
  const items = titles.map((title) => ({ type: 'listItem', content: [paragraph(title)] }))
  return {
    type: 'doc',
    content: [
      heading(1, standupTitle(input)),
      ...blocks.map((block) => paragraph(block)),
      ...(items.length ? [heading(2, HEADING), { type: 'bulletList', content: items }] : []),
      ...(counts ? [paragraph(counts, 'italic')] : []),
    ],
  }
}

const addNote = (deskId: string, input: StandupInput) =>
  putOnDesk(deskId, { kind: 'markdown', title: standupTitle(input), content: renderStandupMarkdown(input) })

async function addDocument(input: StandupInput, folderId?: string): Promise<{ docId: string }> {
  const { id } = await api.documents.create({ docType: 'doc', title: standupTitle(input), body: buildStandupDocNodes(input) })
  if (folderId) await api.fileManager.fileDocument(id, folderId)
  // The document stands; a list that is not up to date is no reason to say otherwise.
  await useDocumentsStore
    .getState()
    .refresh()
    .catch(() => {})
  return { docId: id }
}

export async function saveStandup(destination: SaveDestination, input: StandupInput): Promise<SaveResult> {
  try {
    switch (destination.kind) {
      case 'desk': {
        const { deskId, deskTitle } = destination
        await addNote(deskId, input)
        return { ok: true, message: deskTitle ? `Added to “${deskTitle}”.` : 'Added to the desk.', target: { deskId } }
      }
      case 'new-room-desk': {
        const roomName = destination.roomName?.trim() || 'Standups'
        const { create } = useNodeStore.getState()
        const room = await create({ kind: 'folder', title: roomName, parentId: null })
        const desk = await create({ kind: 'task', title: destination.deskName?.trim() || standupTitle(input), parentId: room.id })
        await addNote(desk.id, input)
        return { ok: true, message: `Created room “${roomName}” with a desk holding your standup.`, target: { deskId: desk.id } }
      }
      case 'drive':
        return { ok: true, message: 'Saved to Drive.', target: await addDocument(input) }
      case 'drive-folder': {
        const { folderId, folderName } = destination
        const target = await addDocument(input, folderId)
        return { ok: true, message: folderName ? `Saved to “${folderName}”.` : 'Saved to the folder.', target }
      }
      default:
        return { ok: false, message: 'Unknown destination.' }
    }
  } catch (error) {
    return { ok: false, message: `Could not save: ${(error instanceof Error && error.message) || 'unknown error'}` }
  }
}
