// What a shared text can hold: the same for whoever fills it and whoever shows it.
import { getSchema } from '@tiptap/core'
import type { Schema } from '@tiptap/pm/model'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'

let schema: Schema | undefined
export function liveSchema(): Schema {
  schema ??= getSchema(buildDocEditorExtensions({ interactive: false }))
  return schema
}
