// How the body of each document type is read and what a blank one is. A type without an entry keeps its body as it is.

import { brandHeadingStyles } from '../../shared/brandKit.ts'
import { normalizeMapBody, starterMapBody } from '../../shared/diagrams/body.ts'
import { parseJson } from '../../shared/records/common.ts'
import { DOC_TYPES, type DocType } from '../../shared/records/document.ts'
import { createSheet, normalizeSheetBody, type SheetBody } from '../../shared/sheets/body.ts'
import { emptySlidesBody, migrateSlidesBody } from '../../shared/slides/deck.ts'
import { readWidgetFileBody } from '../../shared/widgetFiles.ts'
import { getBrandKit, hasBrandKit } from './brand.ts'

export interface BodyKind {
  /** Takes any JSON value and gives a body that every editor can open. Without it the body is used as it is stored. */
  read?(raw: unknown): unknown
  blank(): unknown
  /** True when the stored body comes from a newer release and the new one would lose what this release does not know. */
  refusesOverwrite?(stored: unknown, next: unknown): boolean
}

const emptyText = () => ({ type: 'doc', content: [{ type: 'paragraph' }] })

const KINDS: Partial<Record<DocType, BodyKind>> = {
  doc: { blank: () => (hasBrandKit() ? { doc: emptyText(), headingStyles: brandHeadingStyles(getBrandKit()) } : emptyText()) },
  sheet: {
    read: normalizeSheetBody,
    blank: () => ({ version: 2, sheets: [createSheet('Sheet 1', 48, 100)], activeSheet: 0 }) satisfies SheetBody,
  },
  slides: { read: migrateSlidesBody, blank: emptySlidesBody },
  map: { read: normalizeMapBody, blank: starterMapBody },
  widget: {
    read: (raw) => readWidgetFileBody(raw) ?? blankWidget(),
    blank: blankWidget,
  },
}

function blankWidget() {
  return { v: 1, kind: 'sticky', content: '', color: '#fef08a', titleSource: 'placeholder' }
}

/** Types whose bodies are used as they are stored. */
export const USED_AS_STORED: readonly DocType[] = DOC_TYPES.filter((docType) => !KINDS[docType]?.read)

/** The longest body text that is stored: beyond it every read would hold up the whole application. */
export const MAX_BODY_LENGTH = 64 * 1024 * 1024

export const emptyDocumentBody = (docType: DocType): unknown => KINDS[docType]?.blank() ?? {}

export function parseDocumentBody(docType: DocType, text: string): unknown {
  const broken = Symbol('broken')
  const raw = parseJson(text, broken)
  if (raw === broken || raw === null) return emptyDocumentBody(docType)
  return KINDS[docType]?.read?.(raw) ?? raw
}

export function writeDocumentBody(body: unknown): string {
  const text = JSON.stringify(body)
  if (text === undefined) throw new Error('The document could not be saved: it has no content.')
  if (text.length > MAX_BODY_LENGTH)
    throw new Error('The document could not be saved: it is larger than 64 MB. Split it, or use smaller pictures.')
  return text
}

export function refusesOverwrite(docType: DocType, stored: string, next: unknown): boolean {
  const refuses = KINDS[docType]?.refusesOverwrite
  return refuses ? refuses(parseJson(stored), next) : false
}
