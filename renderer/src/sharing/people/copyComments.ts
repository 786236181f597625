// Takes the comments of one's own document along into its live copy, each with its words.
import type { Schema } from '@tiptap/pm/model'
import { absolutePositionToRelativePosition, initProseMirrorDoc } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import {
  buildAnchorQuote,
  type CommentAnchor,
  parseCommentAnchor,
  resolveCommentAnchor,
} from '../../../../shared/liveDocuments/commentAnchors.ts'
import type { DocComment } from '../../../../shared/records/document.ts'
import type { LiveComment } from '../../../../shared/service/liveDocuments.ts'
import { addLiveComment, idOfCopy, noteJoined, resolveLiveComment, seedLiveText, textOf } from '../../liveDocuments/index.ts'
import { commentTextIndex, positionsOf } from '../../writing/index.ts'

export type Unanchored = 'malformed' | 'already-live' | 'no-quote' | 'missing' | 'ambiguous'
export interface ConvertedAnchors {
  converted: Map<string, CommentAnchor>
  unanchored: { id: string; reason: Unanchored }[]
}

/** `body`: as the live document begins with it. Other first content would have other places. */
export async function convertAnchorsToLive(
  body: string,
  schema: Schema,
  comments: readonly Pick<DocComment, 'id' | 'anchor'>[],
): Promise<ConvertedAnchors> {
  const result: ConvertedAnchors = { converted: new Map(), unanchored: [] }
  if (!comments.length) return result
  const scratch = new Y.Doc()
  Y.applyUpdate(scratch, await seedLiveText(body, schema))
  const fragment = textOf(scratch)
  const { doc, mapping } = initProseMirrorDoc(fragment, schema)
  const index = commentTextIndex(doc)
  const convert = (json: string | null): CommentAnchor | Unanchored => {
    const anchor = parseCommentAnchor(json)
    if (!anchor) return 'malformed'
    if (anchor.kind === 'yjs') return 'already-live'
    if (!anchor.quote) return 'no-quote'
    const found = resolveCommentAnchor(anchor, index.text, anchor)
    if (found.status === 'orphan') return found.reason
    const place = positionsOf(index, found.range)
    const relative = (position: number) =>
      Y.relativePositionToJSON(absolutePositionToRelativePosition(position, fragment, mapping)) as object
    const quote = buildAnchorQuote(index.text, found.range.from, found.range.to) ?? anchor.quote
    return { kind: 'yjs', start: relative(place.from), end: relative(place.to), quote }
  }
  for (const { id, anchor } of comments) {
    const live = convert(anchor)
    if (typeof live === 'string') result.unanchored.push({ id, reason: live })
    else result.converted.set(id, live)
  }
  scratch.destroy()
  return result
}

export interface CommentCopyTally {
  threads: number
  replies: number
  unanchored: number
  timeNotKept: number
  notResolved: number
  failedThreads: number
  failedReplies: number
}
/** The service may round. */
const SAME_TIME_MS = 1000

interface LiveTarget {
  token: string
  liveId: string
  body: string
  schema: Schema
}
export async function copyCommentsToLiveDoc({ token, liveId, body, schema }: LiveTarget, comments: readonly DocComment[]) {
  const tally: CommentCopyTally = {
    threads: 0,
    replies: 0,
    unanchored: 0,
    timeNotKept: 0,
    notResolved: 0,
    failedThreads: 0,
    failedReplies: 0,
  }
  const sorted = [...comments].sort((a, b) => a.createdAt - b.createdAt)
  const threads = sorted.filter(({ parentId }) => !parentId)
  if (!threads.length) return tally
  const { converted } = await convertAnchorsToLive(body, schema, threads)
  const noteTime = (stored: LiveComment, { createdAt }: DocComment) => {
    if (Math.abs(stored.createdAt - createdAt) > SAME_TIME_MS) tally.timeNotKept++
  }
  const copies = new Map<string, string>()
  for (const thread of threads) {
    const anchor = converted.get(thread.id)
    const id = await idOfCopy(liveId, thread.id)
    const more = { id, anchor: anchor ? JSON.stringify(anchor) : null, createdAt: thread.createdAt }
    const stored = await addLiveComment(token, liveId, thread.body, more)
    if (!stored) {
      tally.failedThreads++
      continue
    }
    copies.set(thread.id, stored.id)
    noteJoined(thread.id)
    tally.threads++
    if (!anchor) tally.unanchored++
    noteTime(stored, thread)
    if (thread.resolved && !(await resolveLiveComment(token, stored.id, true))) tally.notResolved++
  }
  for (const reply of sorted) {
    if (!reply.parentId) continue
    const parentId = copies.get(reply.parentId)
    const more = { id: await idOfCopy(liveId, reply.id), parentId, createdAt: reply.createdAt }
    const stored = parentId ? await addLiveComment(token, liveId, reply.body, more) : null
    if (stored) {
      tally.replies++
      noteTime(stored, reply)
    } else tally.failedReplies++
  }
  return tally
}

export function describeCommentCopy(tally: CommentCopyTally): string | null {
  const { threads, replies, unanchored, timeNotKept, notResolved, failedThreads, failedReplies } = tally
  if (!threads && !failedThreads) return null
  const shared = threads + replies
  const failed = failedThreads + failedReplies
  const parts: [number, string][] = [
    [shared, shared === 1 ? 'comment shared' : 'comments shared'],
    [unanchored, 'without a highlight (the text had changed)'],
    [timeNotKept, 'shown as added when shared'],
    [failed, 'could not be copied'],
    [notResolved, 'arrived unresolved'],
  ]
  return parts
    .filter(([count]) => count > 0)
    .map(([count, words]) => `${count} ${words}`)
    .join(' · ')
}
