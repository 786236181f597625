import type { snippets } from '../../bridge/families/snippets.ts'
import { isObject } from '../../shared/records/common.ts'
import { readAppClipboard } from '../clipboard/appClipboard.ts'
import { createSnippet, deleteSnippet, forkSnippet, getSnippet, listSnippets, recordSnippetUse, updateSnippet } from '../db/snippets.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof snippets> = {
  list: (query) => listSnippets(isObject(query) ? query : undefined),
  get: getSnippet,
  create: createSnippet,
  update: updateSnippet,
  delete: deleteSnippet,
  recordUse: recordSnippetUse,
  fork: forkSnippet,
  readClipboard: () => readAppClipboard(),
}
