// Adds a desk that was taken along from a browser, as a copy of its own.
import type { HandoffImport } from '../../bridge/families/deskHandoff.ts'
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { DESK_BUNDLE_FORMAT, DESK_BUNDLE_VERSION, type DeskBundle } from '../../shared/sharing/bundle.ts'
import { VISITOR_LAYOUT_USER } from '../db/deskLayouts.ts'
import { sqlValue } from '../db/statements.ts'
import { importDeskBundle } from './importBundle.ts'
import { rekeyDeskBundle } from './rekeyBundle.ts'

/** Links carry at most 8 MB; whatever is much larger was not made by one. */
const MOST_BUNDLE_LETTERS = 64 * 2 ** 20

const refuse = (reason: string, isHopeless = false): HandoffImport => ({ ok: false, reason, ...(isHopeless && { isHopeless }) })

export async function importDeskHandoff(text: string, accountId: string): Promise<HandoffImport> {
  if (text.length > MOST_BUNDLE_LETTERS) return refuse('It is far larger than a link can carry.', true)
  const bundle = parseJson(text)
  if (bundle === null) return refuse('The desk could not be read.', true)
  const isKnown =
    isObject(bundle) &&
    bundle.format === DESK_BUNDLE_FORMAT &&
    bundle.formatVersion === DESK_BUNDLE_VERSION &&
    isObject(bundle.tables) &&
    isObject(bundle.desk) &&
    typeof bundle.desk.id === 'string'
  if (!isKnown) return refuse('That is not a Ombrix desk this version can open.', true)
  const layoutUser = accountId.trim()
  if (!layoutUser) return refuse('Sign in first.')
  const { bundle: copy } = rekeyDeskBundle(bundle as unknown as DeskBundle, {
    newId: () => newId(),
    layoutUser,
    visitorLayoutUser: VISITOR_LAYOUT_USER,
  })
  const result = await importDeskBundle(copy)
  if (!result.ok) return refuse(result.reason || 'The desk could not be added.', true)
  const kind = sqlValue<[string], string>('SELECT kind FROM nodes WHERE id = ?').get(copy.desk.id)
  if (kind === undefined) return refuse('The desk could not be added.', true)
  return {
    ok: true,
    rootId: copy.desk.id,
    rootKind: kind === 'folder' ? 'folder' : 'task',
    title: typeof copy.desk.title === 'string' ? copy.desk.title : '',
    imported: result.imported,
    filesOmitted: copy.filesOmitted.length,
  }
}
