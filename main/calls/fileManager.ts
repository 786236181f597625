import type { fileManager } from '../../bridge/families/fileManager.ts'
import {
  createFolder,
  fileDocument,
  filesShown,
  folderPath,
  getFileEntry,
  isEntryStillShown,
  listLargeFolder,
  listTrashedFileEntries,
  locateDocument,
  moveFileEntry,
  moveFileEntryToOrg,
  purgeFileEntry,
  renameFileEntry,
  restoreFileEntries,
  restoreFileEntryDeep,
  searchFileEntries,
  trashFileEntry,
  unfiledDocuments,
} from '../db/fileManager.ts'
import {
  addEntryTags,
  createSmartFolder,
  deleteSmartFolder,
  entriesByTag,
  listAllTags,
  listSmartFolders,
  removeEntryTag,
  smartFolderEntries,
  untaggedEntries,
} from '../db/fileTags.ts'
import { byOrigin } from '../db/origin.ts'
import { takeCutOffImports } from '../files/begunImports.ts'
import { revealFile } from '../files/ingest.ts'
import { pickEntriesIntoFolder, pickFilesIntoFolder, pickFolderInto, takePathsIn } from '../files/takeIn.ts'
import type { Handlers } from './handlers.ts'
import { asText, asTexts } from './readArguments.ts'

export const handlers: Handlers<typeof fileManager> = {
  list: listLargeFolder,
  get: getFileEntry,
  path: folderPath,
  createFolder: (parentId, name, id, origin) => byOrigin(origin, () => createFolder(parentId, name, id ?? undefined)),
  rename: (id, name, origin) => byOrigin(origin, () => renameFileEntry(id, name)),
  move: (id, parentId, origin) => byOrigin(origin, () => moveFileEntry(id, parentId)),
  moveToOrg: (id, orgId, teamId) => moveFileEntryToOrg(id, orgId, teamId ?? null),
  delete: (id, origin) => byOrigin(origin, () => trashFileEntry(id)),
  restore: (ids) => restoreFileEntries(asTexts(ids)),
  listTrashed: () => listTrashedFileEntries(),
  restoreDeep: restoreFileEntryDeep,
  isStillShown: isEntryStillShown,
  shownAmong: (ids) => filesShown(asTexts(ids)),
  purge: purgeFileEntry,
  search: (text, kind) => searchFileEntries(text, kind ?? undefined),
  addTags: (id, tags, source) => addEntryTags(id, asTexts(tags), source === 'ai' ? 'ai' : 'user'),
  removeTag: removeEntryTag,
  allTags: () => listAllTags(),
  entriesByTag,
  untaggedEntries: () => untaggedEntries(),
  listSmartFolders: () => listSmartFolders(),
  createSmartFolder: (name, tags, search) => createSmartFolder(name, asTexts(tags), search ?? ''),
  deleteSmartFolder,
  smartFolderEntries: (tags, search) => smartFolderEntries(asTexts(tags), asText(search)),
  fileDocument,
  unfiledDocuments: () => unfiledDocuments(),
  locateDocument,
  importFolder: pickFolderInto,
  pickFiles: pickFilesIntoFolder,
  pickEntries: pickEntriesIntoFolder,
  takeIn: (paths, parentId) => takePathsIn(asTexts(paths), parentId),
  takeCutOffImports,
  reveal: revealFile,
}
