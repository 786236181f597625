// Turns what is dropped on an attachment value into stored files, and says in one sentence what became of it.
import { type DragEvent, useEffect, useRef, useState } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'

export interface DropItems {
  files: File[]
  /** Pictures of web pages, to be fetched. */
  urls: string[]
  /** Addresses that were found but are not accepted. */
  refused: string[]
}
export interface IngestResult {
  ids: string[]
  failures: { what: string; why: string }[]
}
export interface IngestService {
  ingestBuffer(file: { buffer: Uint8Array; originalName: string; mimeType: string }): Promise<{ id?: string } | null>
  ingestUrl?(address: string): Promise<unknown>
}

const MOST = 20
const FROM_PAGE = 'That picture exists only inside its page. Save it there first, then drop the file.'
const NOT_FETCHED = 'That picture cannot be fetched. Save it first, then drop the file.'
const NO_FETCHING = 'Pictures of web pages cannot be fetched here. Save it first, then drop the file.'
const NOTHING = 'Nothing to attach. Drop a picture from a browser, or a file.'

const isAccepted = (address: string) => /^data:image\//i.test(address) || (/^https?:/i.test(address) && toHttpUrl(address) !== null)
const messageOf = (error: unknown) => (error instanceof Error ? error.message : '')

/** The parts of a `srcset` are an address and a size, and an address may hold commas itself. */
const firstOfSet = (set: string) => /^[\s,]*(\S+?),?(?:\s|$)/.exec(set)?.[1] ?? ''

export function extractImageSources(html: string): string[] {
  if (!/<img[\s>]/i.test(html)) return []
  const page = new DOMParser().parseFromString(html, 'text/html')
  return [...page.querySelectorAll('img')]
    .map((image) => image.getAttribute('src')?.trim() || firstOfSet(image.getAttribute('srcset') ?? ''))
    .filter((address) => address !== '')
}

export function collectDropItems(data: DataTransfer | null): DropItems {
  const items: DropItems = { files: [...(data?.files ?? [])], urls: [], refused: [] }
  // Dropped files win: a picture that comes with its address is not stored twice.
  if (!data || items.files.length) return items
  const read = (type: string) => {
    try {
      return data.getData(type)
    } catch {
      return ''
    }
  }
  const text = read('text/plain').trim()
  const listed = () =>
    read('text/uri-list')
      .split(/\r?\n/)
      .filter((line) => line.trim() && !line.startsWith('#'))
  let found = extractImageSources(read('text/html'))
  if (!found.length) found = listed()
  if (!found.length && text && !/\s/.test(text)) found = [text]
  const addresses = [...new Set(found.map((address) => address.trim()))]
  items.urls = addresses.filter(isAccepted).slice(0, MOST)
  items.refused = addresses.filter((address) => !isAccepted(address))
  return items
}

function labelOf(address: string): string {
  const url = toHttpUrl(address)
  return url && /^http/i.test(address) ? url.hostname.replace(/^www\./, '') : 'the page'
}

async function ingestUrl(address: string, { ingestUrl: fetchIt }: IngestService): Promise<{ id: string } | { why: string }> {
  if (!fetchIt) return { why: NO_FETCHING }
  try {
    const answer = await fetchIt(address)
    const file = isObject(answer) && answer.ok === true && isObject(answer.file) ? answer.file : null
    if (typeof file?.id === 'string') return { id: file.id }
    return { why: (isObject(answer) && typeof answer.error === 'string' && answer.error) || 'The image could not be stored.' }
  } catch (error) {
    const message = messageOf(error)
    return { why: /not available in the browser runtime/i.test(message) ? NO_FETCHING : message || 'The image could not be stored.' }
  }
}

async function ingestFile(file: File, service: IngestService): Promise<{ id: string } | { why: string }> {
  try {
    const buffer = new Uint8Array(await file.arrayBuffer())
    const mimeType = file.type || 'application/octet-stream'
    const stored = await service.ingestBuffer({ buffer, originalName: file.name || 'dropped-file', mimeType })
    return stored?.id ? { id: stored.id } : { why: 'It could not be stored.' }
  } catch (error) {
    return { why: messageOf(error) || 'It could not be read.' }
  }
}

/** One after the other, files first; what fails does not keep the rest from being stored. */
export async function ingestDropItems({ files, urls }: Pick<DropItems, 'files' | 'urls'>, service: IngestService): Promise<IngestResult> {
  const result: IngestResult = { ids: [], failures: [] }
  const take = (what: string, outcome: { id: string } | { why: string }) => {
    if ('id' in outcome) result.ids.push(outcome.id)
    else result.failures.push({ what, why: outcome.why })
  }
  for (const file of files) take(file.name || 'the file', await ingestFile(file, service))
  for (const url of urls) take(labelOf(url), await ingestUrl(url, service))
  return result
}

export function describeDropOutcome({ files, urls, refused }: DropItems, result?: IngestResult | null): string | null {
  const total = files.length + urls.length
  if (!total) {
    if (refused.some((address) => /^blob:/i.test(address))) return FROM_PAGE
    return refused.length ? NOT_FETCHED : NOTHING
  }
  const [first, ...others] = result?.failures ?? []
  if (!result || !first) return null
  if (result.ids.length) {
    const names = [first, ...others].map(({ what }) => what).join(', ')
    return `Attached ${result.ids.length} of ${total}. Could not attach ${names}. ${first.why}`
  }
  if (others.length) return `Could not attach any of the ${others.length + 1} items. ${first.what}: ${first.why}`
  return `Could not attach ${files.length ? '' : 'the image from '}${first.what}. ${first.why}`
}

export const attachmentIds = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((id): id is string => typeof id === 'string') : []
export const mergeAttachments = (value: unknown, ids: readonly string[]): string[] => [...new Set([...attachmentIds(value), ...ids])]

const service: IngestService = {
  ingestBuffer: (file) => api.files.ingestBuffer(file),
  ingestUrl: (address) => api.files.ingestUrl(address),
}

export interface AttachmentDropOptions {
  /** The value at the moment of asking: what is stored is added to it when the job ends, not when it began. */
  current: () => unknown
  commit: (value: string[]) => unknown
  disabled?: boolean
}

const ACCEPTED = ['Files', 'text/uri-list', 'text/html']
/** Things of our own travel with types of their own and are no files. */
const isWanted = ({ types }: DataTransfer) =>
  ACCEPTED.some((type) => types.includes(type)) && !types.some((type) => type.startsWith('application/x-zv'))

export function useAttachmentDrop(options: AttachmentDropOptions) {
  const latest = useRef(options)
  latest.current = options
  const [over, setOver] = useState(false)
  const [jobs, setJobs] = useState(0)
  useEffect(() => {
    if (!over) return
    const leave = () => setOver(false)
    addEventListener('dragend', leave, true)
    addEventListener('drop', leave, true)
    return () => {
      removeEventListener('dragend', leave, true)
      removeEventListener('drop', leave, true)
    }
  }, [over])

  const store = async (items: DropItems) => {
    if (!items.files.length && !items.urls.length) {
      showNotice({ text: describeDropOutcome(items) ?? NOTHING, icon: 'info' }, 8000)
      return
    }
    setJobs((count) => count + 1)
    try {
      const result = await ingestDropItems(items, service)
      const { current, commit } = latest.current
      if (result.ids.length) await commit(mergeAttachments(current(), result.ids))
      const text = describeDropOutcome(items, result)
      if (text) showNotice({ text, icon: result.ids.length ? 'info' : 'error_outline' }, 10_000)
    } finally {
      setJobs((count) => Math.max(0, count - 1))
    }
  }
  const onDrag = (event: DragEvent) => {
    if (!isWanted(event.dataTransfer)) return
    event.preventDefault()
    event.stopPropagation()
    event.dataTransfer.dropEffect = /copy|all|uninit/i.test(event.dataTransfer.effectAllowed) ? 'copy' : 'link'
    setOver(true)
  }
  const handlers = {
    onDragEnter: onDrag,
    onDragOver: onDrag,
    onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setOver(false)
    },
    onDrop: (event: DragEvent) => {
      if (!isWanted(event.dataTransfer)) return
      event.preventDefault()
      event.stopPropagation()
      setOver(false)
      void store(collectDropItems(event.dataTransfer))
    },
  }
  return options.disabled ? { over: false, busy: jobs > 0, handlers: {} } : { over, busy: jobs > 0, handlers }
}
