// Questions to the user. Message boxes are drawn by the window's page; files are chosen in the desktop's own dialog where it
// offers one, else in a dialog that the page draws too.
import { constants } from 'node:fs'
import { access, mkdir, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, parse, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { AppWindow, Dialogs, FileFilter, PickOptions } from './contract.ts'
import { withEnding } from './fileEnding.ts'
import type { Link } from './link.ts'
import { askPortal } from './portal.ts'

interface Surroundings {
  link: Link
  headless: boolean
  windows(): readonly AppWindow[]
  focused(): AppWindow | null
  /** Asks in a window of its own, for the time before there is one. */
  askAlone(question: Parameters<Dialogs['ask']>[0]): Promise<number>
  downloads(): string
}

/** A page that is still loading hears no questions. */
const whenLoaded = async (window: AppWindow) => {
  const removers: (() => void)[] = []
  await new Promise<void>((done) => removers.push(window.on('ready', done), window.on('closed', done)))
  for (const remove of removers) remove()
}

/** People take their time. */
const patience = 24 * 3600 * 1000

export function makeDialogs(around: Surroundings): Dialogs {
  const { link } = around
  const over = (wanted: AppWindow | null | undefined) => (wanted && !wanted.gone ? wanted : (around.focused() ?? around.windows()[0]))

  /** Where somebody was last: they mostly go on there. */
  const last = { open: '', save: '' }
  async function choose(what: 'file' | 'files' | 'folder' | 'save', options: PickOptions): Promise<readonly string[]> {
    if (!around.headless) {
      const chosen = await chooseOnDesktop(what, options)
      if (chosen) return chosen
    }
    const use = what === 'save' ? 'save' : 'open'
    const window = over(options.over)
    if (!window) return []
    await whenLoaded(window)
    await window.bringForward().catch(() => {})
    const { folder, name } = await startOf(options.startAt, what === 'save', last[use] || last.save || around.downloads())
    const { title, message, filters } = options
    const answer = await link.ask(window, 'pick-files', { what, title, message, filters, folder, name }, patience)
    const paths: string[] = Array.isArray(answer) ? answer.filter((path) => typeof path === 'string') : []
    if (paths[0]) last[use] = what === 'folder' ? paths[0] : dirname(paths[0])
    return paths
  }

  link.serveOwn('files.list', async (_caller, [wanted, filters]) => {
    const folder = resolve(String(wanted || homedir()))
    try {
      const entries = await readdir(folder, { withFileTypes: true })
      const shown = entries.filter((entry) => !entry.name.startsWith('.'))
      const listed = await Promise.all(
        shown.map(async (entry) => {
          const about = await stat(join(folder, entry.name)).catch(() => null)
          return about && { name: entry.name, folder: about.isDirectory(), size: about.size, changed: about.mtimeMs }
        }),
      )
      const fits = fitting(filters as readonly FileFilter[] | undefined)
      return { folder, parent: dirname(folder), entries: listed.filter((entry) => entry && (entry.folder || fits(entry.name))) }
    } catch {
      return { folder, parent: dirname(folder), entries: [], error: 'This folder cannot be opened.' }
    }
  })
  link.serveOwn('files.places', async () => {
    const home = homedir()
    const places = [
      { label: 'Home', icon: 'home', path: home },
      { label: 'Desktop', icon: 'desktop_windows', path: join(home, 'Desktop') },
      { label: 'Documents', icon: 'description', path: join(home, 'Documents') },
      { label: 'Downloads', icon: 'download', path: around.downloads() },
      { label: 'Computer', icon: 'hard_drive', path: parse(home).root },
    ]
    const there = await Promise.all(
      places.map((place) =>
        access(place.path, constants.R_OK).then(
          () => place,
          () => null,
        ),
      ),
    )
    return there.filter(Boolean)
  })
  link.serveOwn('files.new-folder', async (_caller, [folder, name]) => {
    const path = join(String(folder), basename(String(name)))
    return mkdir(path).then(
      () => path,
      () => null,
    )
  })

  return {
    pick: (what, options) => choose(what, options),
    async saveAs(options) {
      const [path] = await choose('save', options)
      return path === undefined ? null : withEnding(path, options)
    },
    async ask(question) {
      const window = over(question.over)
      if (!window) return around.askAlone(question)
      await whenLoaded(window)
      // A site never calls somebody back from another program.
      if (!question.asker) await window.bringForward().catch(() => {})
      const { over: _, asker, ...shown } = question
      const answer = await link.ask(window, 'question', { ...shown, ...(asker && { asker: asker.id }) }, patience)
      return typeof answer === 'number' ? answer : question.cancel
    },
  }
}

function fitting(filters: readonly FileFilter[] | undefined): (name: string) => boolean {
  const wanted = (filters ?? []).flatMap((filter) => filter.extensions.map((extension) => extension.toLowerCase()))
  if (!wanted.length || wanted.includes('*')) return () => true
  return (name) => wanted.some((extension) => name.toLowerCase().endsWith(`.${extension}`))
}

/** A start may be a folder, a file in one, or a bare name for a new file. */
async function startOf(start: string | undefined, saving: boolean, usual: string): Promise<{ folder: string; name: string }> {
  const there = usual === '' || (await stat(usual).catch(() => null)) ? usual : homedir()
  if (!start) return { folder: there, name: '' }
  if (!isAbsolute(start)) return { folder: there, name: saving ? start : '' }
  const isFolder = (await stat(start).catch(() => null))?.isDirectory() ?? false
  if (isFolder) return { folder: start, name: '' }
  const folder = dirname(start)
  return { folder: (await stat(folder).catch(() => null)) ? folder : there, name: basename(start) }
}

async function chooseOnDesktop(what: 'file' | 'files' | 'folder' | 'save', options: PickOptions): Promise<readonly string[] | null> {
  const saving = what === 'save'
  const { folder, name } = await startOf(options.startAt, saving, '')
  const answer = await askPortal('FileChooser', saving ? 'SaveFile' : 'OpenFile', (wrap) => [
    options.title,
    {
      ...(what === 'files' && { multiple: wrap.flag(true) }),
      ...(what === 'folder' && { directory: wrap.flag(true) }),
      ...(name && saving && { current_name: wrap.text(name) }),
      ...(folder && { current_folder: wrap.of('ay', Buffer.from(`${folder}\0`)) }),
      ...(options.filters?.length && {
        filters: wrap.of(
          'a(sa(us))',
          options.filters.map((filter) => [
            filter.name,
            filter.extensions.map((extension) => [0, extension === '*' ? '*' : `*.${extension}`]),
          ]),
        ),
      }),
    },
  ])
  // 2: the desktop has the service but no dialog behind it.
  if (!answer || answer.code === 2) return null
  const uris = answer.code === 0 ? answer.results.uris?.value : []
  return Array.isArray(uris) ? uris.map((uri) => fileURLToPath(String(uri))) : []
}
