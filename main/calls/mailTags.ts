import type { mailTags } from '../../bridge/families/mailTags.ts'
import { createMailTag, deleteMailTag, excludeFromTag, listMailTags, pinToTag, reorderMailTags, updateMailTag } from '../mail/tags.ts'
import type { Handlers } from './handlers.ts'
import { asTexts } from './readArguments.ts'

export const handlers: Handlers<typeof mailTags> = {
  list: listMailTags,
  create: createMailTag,
  update: updateMailTag,
  remove: deleteMailTag,
  pin: pinToTag,
  exclude: excludeFromTag,
  reorder: (ids) => reorderMailTags(asTexts(ids)),
}
