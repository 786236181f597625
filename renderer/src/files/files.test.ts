import { beforeEach, expect, test, vi } from 'vitest'
import { fileRefOf } from '../../../shared/interchange/fileDrag.ts'
import type { FileEntry, FileRecord, SmartFolder } from '../../../shared/records/file.ts'
import type { Node } from '../../../shared/records/node.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { type SyncEmitter, setSyncEmitter } from '../lib/storeKit/syncEmitter.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { recordUndo, useUndoStore } from '../lib/undo/undo.ts'
import { trashEntries } from './actions.ts'
import { decideFileDrop } from './drop/decide.ts'
import { settlePersonalFiles } from './drop/personal.ts'
import { clickSelection, moveKeyboardSelection, typeAhead } from './list/selection.ts'
import { idsUnder, parseSharedFolderManifest } from './live/manifest.ts'
import { buildFileEntryMenu, filesUndoKeyIntent } from './menus.ts'
import { dragRect, placeFlyout } from './panel/geometry.ts'
import { showEntryById } from './showEntry.ts'
import { useFilesViewStore } from './store/filesView.ts'
import { fileEntryIcon, fileTypeFilterOptions, sizeLabel, sortFileEntries } from './store/kinds.ts'
import { useStoredFileStore } from './store/storedFiles.ts'

const times = { createdAt: 1, updatedAt: 1 }
const folder = (id: string, parentId: string | null = null): FileEntry => ({
  ...times,
  id,
  parentId,
  name: id,
  kind: 'folder',
  childCount: 0,
})
const file = (id: string, more: object = {}): FileEntry => ({
  ...times,
  id,
  parentId: null,
  name: id,
  kind: 'file',
  ext: '',
  mimeType: null,
  sizeBytes: 0,
  ...more,
})
const widget = (id: string, widgetKind: string): FileEntry => ({
  ...times,
  id,
  parentId: null,
  name: id,
  kind: 'doc',
  docId: id,
  docType: 'widget',
  widgetKind,
})

/** A tree that moves, trashes and restores as the core does. */
function tree(...entries: FileEntry[]) {
  const live = new Map(entries.map((entry) => [entry.id, entry]))
  const gone = new Map<string, FileEntry>()
  const core = answerCalls({
    fileManager: {
      list: (parent) => [...live.values()].filter(({ parentId }) => parentId === parent),
      path: () => [],
      get: (id) => live.get(id) ?? null,
      move: (id, parentId) => {
        const entry = live.get(id)
        if (entry && id !== parentId) live.set(id, { ...entry, parentId })
        return !!entry && id !== parentId
      },
      delete: (id) => {
        const entry = live.get(id)
        if (!entry) return []
        gone.set(id, entry)
        live.delete(id)
        return [id]
      },
      restore: (ids) => {
        for (const id of ids) live.set(id, gone.get(id) ?? folder(id))
        return true
      },
      rename: (id, name) => {
        const entry = { ...(live.get(id) ?? folder(id)), name }
        live.set(id, entry)
        return entry
      },
      importFolder: () => {
        live.set('photos', folder('photos'))
        return { ok: true, files: 2, folders: 1, skipped: 0, stopped: false, rootId: 'photos' }
      },
      createFolder: (parentId, name) => {
        const made = { ...folder('new', parentId), name }
        live.set('new', made)
        return made
      },
    },
  })
  return { core, live }
}
const store = useFilesViewStore.getState
beforeEach(() => useFilesViewStore.setState({ cwd: null, past: [], future: [], search: '', selectedIds: [], entries: [] }))

test('moving, renaming, making and trashing are undone and done again, and other devices hear of both', async () => {
  const { live } = tree(folder('box'), file('a'), file('b', { parentId: 'deep' }))
  const told: unknown[][] = []
  setSyncEmitter(
    new Proxy(
      {},
      {
        get:
          (_, name) =>
          (...args: unknown[]) =>
            told.push([name, ...args]),
      },
    ) as SyncEmitter,
  )
  expect(await store().moveMany(['a', 'b', 'box', 'a', 'gone'], 'box')).toBe(2)
  expect(store().past.map(({ label }) => label)).toEqual(['Move 2 items'])
  await store().undo()
  expect([live.get('a')?.parentId, live.get('b')?.parentId]).toEqual([null, 'deep'])
  expect(told.at(-1)).toEqual(['fileParent', 'a', null])
  await store().redo()
  expect(live.get('a')?.parentId).toBe('box')
  expect(await store().moveMany(['a', 'box'], 'box')).toBe(0)

  // What lies on desks and in tables has the same name at once.
  const shownName = () => useStoredFileStore.getState().files.a?.originalName
  useStoredFileStore.setState({ files: { a: { id: 'a', originalName: 'a' } as FileRecord } })
  await store().rename('a', 'Glaze')
  expect(shownName()).toBe('Glaze')
  await store().undo()
  expect([live.get('a')?.name, shownName()]).toEqual(['a', 'a'])
  const made = await store().createFolder('New folder')
  await store().undo()
  expect(live.has(made.id)).toBe(false)
  await store().removeMany(['a'])
  await store().undo()
  expect(live.has('a')).toBe(true)
  await store().removeMany(['gone'])
  expect(store().past).toHaveLength(1)
  expect(await store().importFolder()).toMatchObject({ files: 2 })
  await store().undo()
  expect(live.has('photos')).toBe(false)
  setSyncEmitter(null)
})

test('a tag and a smart folder that were taken away come back', async () => {
  const tags = new Map([['Fees', 'ai']])
  let folders: SmartFolder[] = [{ id: 'old', name: 'Bills', tags: ['Fees'], search: '2027' }]
  answerCalls({
    fileManager: {
      addTags: (_, names, source = 'user') => {
        for (const tag of names) tags.set(tag, source)
        return [...tags].map(([tag, from]) => ({ tag, source: from as 'user' }))
      },
      removeTag: (_, tag) => tags.delete(tag),
      allTags: () => [],
      listSmartFolders: () => folders,
      deleteSmartFolder: (id) => {
        folders = folders.filter((one) => one.id !== id)
        return true
      },
      createSmartFolder: (name, wanted, search = '') => {
        folders = [{ id: 'new', name, tags: wanted, search }]
        return folders[0] as SmartFolder
      },
    },
  })
  await store().loadSmartFolders()
  await store().removeTag('a', 'Fees')
  await store().addTags('a', ['Kiln'])
  await store().deleteSmart('old')
  expect([tags.size, folders.length]).toEqual([1, 0])
  await store().undo()
  expect(folders).toMatchObject([{ name: 'Bills', tags: ['Fees'], search: '2027' }])
  await store().redo()
  expect(folders).toEqual([])
  for (let step = 0; step < 3; step++) await store().undo()
  expect([...tags]).toEqual([['Fees', 'ai']])
})

test('a work widget thrown away here is taken back by the keys of this screen, but not twice', async () => {
  tree(folder('box'))
  await store().createFolder('New folder')
  const entry = { label: 'Delete “Sketch”', undo: vi.fn(async () => {}), redo: vi.fn(async () => {}) }
  recordUndo(entry)
  store().recordShared(entry)
  await store().undo()
  expect([entry.undo.mock.calls.length, useUndoStore.getState().past.length, store().past.length]).toEqual([1, 0, 1])
  await store().redo()
  // This time by the notice.
  await useUndoStore.getState().undo()
  await store().undo()
  expect([entry.undo.mock.calls.length, store().past.length]).toEqual([2, 0])
})

test('"Undo" beside what went to the Trash brings back just that, and goes once it is back', async () => {
  const { live } = tree(file('melk'), file('bike'))
  const notice = () => useNoticeStore.getState().notice
  await trashEntries([file('melk')])
  await store().rename('bike', 'packed')
  await notice()?.action?.run()
  expect([live.has('melk'), live.get('bike')?.name, notice()]).toEqual([true, 'packed', null])
  await trashEntries([file('melk')])
  await store().undo()
  expect([live.has('melk'), notice()]).toEqual([true, null])
})

test('a failed step stays where it was', async () => {
  const { core } = tree(file('a'), folder('box'))
  await store().move('a', 'box')
  core.answer({ fileManager: { move: () => Promise.reject(new Error('The disk is full.')) } })
  await store().undo()
  expect([store().past.length, store().future.length]).toEqual([1, 0])
})

test('late answers never show another folder or another search', async () => {
  const answers = new Map<string, (entries: FileEntry[]) => void>()
  const later = (key: string | null) => new Promise<FileEntry[]>((done) => answers.set(String(key), done))
  const core: FakeCore = answerCalls({ fileManager: { list: later, path: () => [], search: later } })
  const first = store().openFolder('one')
  const second = store().openFolder('two')
  await vi.waitFor(() => expect(core.argsOf('fileManager:list')).toHaveLength(2))
  answers.get('two')?.([file('new')])
  answers.get('one')?.([file('old')])
  await Promise.all([first, second])
  expect(store().entries.map(({ id }) => id)).toEqual(['new'])
  const searches = [store().runSearch('a'), store().runSearch(' ab ')]
  await vi.waitFor(() => expect(answers.has('ab')).toBe(true))
  answers.get('ab')?.([file('right')])
  answers.get('a')?.([file('wrong')])
  await Promise.all(searches)
  expect(store().searchResults.map(({ id }) => id)).toEqual(['right'])
})

test('order, filter, icons and sizes', () => {
  const names = (entries: FileEntry[]) => entries.map(({ name }) => name)
  const list = [file('File 10'), file('b', { sizeBytes: 5 }), folder('z'), file('file 2'), file('a', { sizeBytes: 5 })]
  expect(names(sortFileEntries(list, 'name', 'asc'))).toEqual(['z', 'a', 'b', 'file 2', 'File 10'])
  expect(names(sortFileEntries(list, 'size', 'desc')).slice(0, 3)).toEqual(['z', 'b', 'a'])
  expect(fileTypeFilterOptions([widget('w', 'sticky')]).at(-1)).toEqual({ value: 'widget:sticky', label: 'Sticky' })
  expect(
    [file('x', { ext: '.7z' }), file('y', { mimeType: 'image/png', ext: '.zip' }), file('z', { ext: '.q' })].map(fileEntryIcon),
  ).toEqual(['folder_zip', 'image', 'draft'])
  expect([0, 999, 1500, 999_600, 52_428_800].map(sizeLabel)).toEqual(['0 B', '999 B', '1.5 kB', '1 MB', '52 MB'])
})

const none = { ids: [], focus: null, anchor: null }
test('selecting by click, arrows and letters', () => {
  const all = ['1', '2', '3', '4', '5', '6']
  expect(moveKeyboardSelection(all, none, -1, false).focus).toBe('6')
  expect([Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY].map((step) => moveKeyboardSelection(all, none, step, false).focus)).toEqual([
    all[0],
    all.at(-1),
  ])
  expect(moveKeyboardSelection(all, { ...none, focus: '6' }, 1, false).focus).toBe('6')
  let chosen = clickSelection(all, none, '2', { toggle: false, extend: false })
  for (let k = 0; k < 3; k++) chosen = moveKeyboardSelection(all, chosen, 1, true)
  expect(chosen).toEqual({ ids: ['2', '3', '4', '5'], focus: '5', anchor: '2' })
  expect(clickSelection(all, chosen, '3', { toggle: true, extend: false }).ids).toEqual(['2', '4', '5'])
  expect(clickSelection(all, chosen, '1', { toggle: false, extend: true }).ids).toEqual(['1', '2'])
  expect(moveKeyboardSelection([], chosen, 1, true)).toEqual(none)
  expect([typeAhead({ text: 'r', time: 0 }, 'E', 500).text, typeAhead({ text: 'r', time: 0 }, 'e', 800).text]).toEqual(['re', 'e'])
})

test('what a drop makes of each entry', () => {
  const desk = { to: 'desk' } as const
  const inner = { to: 'folder', folderId: 'inner', above: ['outer'] } as const
  const sheet: FileEntry = { ...times, id: 's', parentId: null, name: 's', kind: 'doc', docId: 'd', docType: 'sheet' }
  const routes = [folder('x'), file('y'), sheet, widget('w', 'sticky')].map((entry) => decideFileDrop(fileRefOf(entry), desk).route)
  expect(routes).toEqual(['drive-widget', 'file-widget', 'office-widget', 'linked-instance'])
  for (const id of ['outer', 'inner']) expect(decideFileDrop(fileRefOf(folder(id)), inner).route).toBe('refuse')
  expect(decideFileDrop(fileRefOf(file('y')), { ...inner, currentParentId: 'inner' }).route).toBe('noop')
  expect(decideFileDrop(fileRefOf(file('y', { sizeBytes: 60 * 2 ** 20 })), desk).warning).toMatch('stay on this device')
})

test('on a desk shared live a personal file goes to the others, or to nobody, as the user says', async () => {
  const told: unknown[] = []
  answerCalls({ files: { shareOnDesk: (...given) => void told.push(given) } })
  useNodeStore.setState({ nodes: [{ id: 'desk', orgId: 'personal', sharedRootId: 'root' } as Node] })
  const place = async (entry: FileEntry, answer: string) => {
    const placing = settlePersonalFiles([fileRefOf(entry)], 'desk')
    const open = usePromptStore.getState().req?.choices?.flatMap(({ value, disabled }) => (disabled ? [] : value))
    usePromptStore.getState().settle(answer)
    return [open, (await placing)?.length]
  }
  expect(await place(file('letter'), 'own')).toEqual([['view', 'own'], 1])
  expect(await place(file('plan'), 'view')).toEqual([['view', 'own'], 1])
  expect(await place(file('tool', { ext: '.exe' }), 'own')).toEqual([['own'], 1])
  expect(await place(widget('clock', 'clock'), 'edit')).toEqual([['edit'], 1])
  expect(told).toEqual([
    ['root', ['letter'], false],
    ['root', ['plan'], true],
    ['root', ['tool'], false],
  ])
})

test('the menu offers what the entry can do', () => {
  const handlers = new Proxy({}, { get: () => () => {} }) as Parameters<typeof buildFileEntryMenu>[2]
  const labels = (entry: FileEntry, more: object = {}) =>
    buildFileEntryMenu(entry, { signedIn: false, mayShareWithTeam: true, platform: 'darwin', ...more }, handlers).flatMap((item) =>
      item.separator ? [] : [item.label],
    )
  expect(labels(file('a'), { toDesk: 3 })).toEqual(
    expect.arrayContaining(['Add 3 items to this desk', 'Show in Finder', 'Share with team or group…', 'Move to Trash']),
  )
  expect(labels(widget('w', 'sticky'))).not.toContain('Share…')
  expect(labels({ ...times, id: 's', parentId: null, name: 's', kind: 'doc', docId: 'd', docType: 'doc' })).toContain('Remove from folder')
})

test('undo keys belong to the screen unless somebody types or works elsewhere', () => {
  document.body.innerHTML = '<main><div tabindex="0"></div><input></main><p tabindex="0"></p>'
  const root = document.querySelector('main')
  const intent = (focused: string, fullScreen: boolean, more: KeyboardEventInit = {}) =>
    filesUndoKeyIntent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, ...more }), {
      root,
      focused: document.querySelector(focused),
      fullScreen,
    })
  expect([intent('div', false), intent('div', true, { shiftKey: true, key: 'Z' }), intent('body', true)]).toEqual(['undo', 'redo', 'undo'])
  expect([intent('input', true), intent('p', true), intent('body', false), intent('div', true, { altKey: true })]).toEqual([
    null,
    null,
    null,
    null,
  ])
})

test('the panel keeps to its room', () => {
  const anchor = { left: 100, top: 40, bottom: 800, contentRight: 400, overCanvas: false }
  expect(placeFlyout(anchor, { width: 500, pinned: true, reserved: 0 })).toMatchObject({ kind: 'sheet', width: 284 })
  const room = { width: 1000, height: 800 }
  const rect = { x: 100, y: 100, w: 400, h: 400 }
  expect(dragRect(rect, 'w', 300, 0, room)).toEqual({ x: 180, y: 100, w: 320, h: 400 })
  expect(dragRect(rect, 'move', 5000, -5000, room)).toEqual({ x: 600, y: 0, w: 400, h: 400 })
})

test('a shared tree written by others is read without its traps', () => {
  const entry = (id: unknown, parentId: unknown, kind = 'folder') => ({ id, parentId, kind, name: 'x'.repeat(900) })
  const manifest = parseSharedFolderManifest({
    entries: [entry('a', 'b'), entry('b', 'a'), entry('c', 'nowhere', 'file'), entry(5, null), entry('l', null, 'link')],
  })
  expect(manifest?.entries.map(({ id, parentId, name }) => [id, parentId, name.length])).toEqual([
    ['a', null, 400],
    ['b', 'a', 400],
    ['c', null, 400],
  ])
  expect(manifest && [...idsUnder(manifest, 'a')]).toEqual(['b'])
  expect([parseSharedFolderManifest([]), parseSharedFolderManifest({ entries: 3 })]).toEqual([null, null])
})

test('a file of another workspace is not shown as an empty folder, but named with the way there', async () => {
  answerCalls({ fileManager: { get: () => file('will', { orgId: 'firm', parentId: 'estate' }), list: () => [], path: () => [] } })
  useOrgStore.setState({ orgs: [{ id: 'firm', name: 'Fenwick Law', personal: false }] })
  await showEntryById('will')
  expect(useFilesViewStore.getState().cwd).toBe(null)
  expect(useNoticeStore.getState().notice).toMatchObject({
    text: '“will” is in the workspace “Fenwick Law”.',
    action: { label: 'Show it there' },
  })
})
