import type { mdext } from '../../bridge/families/mdext.ts'
import { markdownFiles } from '../links/router.ts'
import { readMarkdown, writeMarkdown } from '../mdext/externalMarkdown.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof mdext> = { read: readMarkdown, write: writeMarkdown, getPending: markdownFiles.take }
