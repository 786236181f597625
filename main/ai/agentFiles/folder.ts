// Where the files of agents lie: in the first workspace folder that holds some, else in the data folder of the application.
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import type { AgentListing } from '../../../bridge/families/mindmap.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { userDataDir } from '../../db/userData.ts'

export interface AgentsDirectoryInfo {
  path: string
  workspaceRoot: string
  createdJustNow: boolean
  source: 'override' | 'userData-existing' | 'workspace' | 'userData-new'
}

const KIT = 'ombrix-agents'
const MOST_PARENTS = 6
const LARGEST = 1024 * 1024

let override: string | undefined
/** The user, or another program, may name the folder in a file. It is read once. */
function getWorkspaceOverride(): string {
  if (override !== undefined) return override
  override = ''
  try {
    const stored = parseJson(readFileSync(join(userDataDir(), 'workspace.json'), 'utf8'))
    if (isObject(stored) && typeof stored.workspacePath === 'string') override = stored.workspacePath.trim()
  } catch {
    // Most have no such file.
  }
  return override
}

export function candidateWorkspaceRoots(): string[] {
  const above: string[] = []
  for (let place = process.cwd(); above.length < MOST_PARENTS && place !== above.at(-1); place = dirname(place)) above.push(place)
  const home = homedir()
  const kits = ['Applications', '', 'Documents', 'Projects', 'Code'].map((folder) => join(home, folder, KIT))
  const named = getWorkspaceOverride()
  return [...new Set([...(named ? [named] : []), ...above, join('/Applications', KIT), ...kits, userDataDir()])]
}

const folderIn = (root: string) => join(root, '.claude', 'agents')
const isFolder = (path: string) => existsSync(path) && statSync(path).isDirectory()

export function findAgentsDirectory(roots: readonly string[] = candidateWorkspaceRoots()): AgentsDirectoryInfo | null {
  const workspaceRoot = roots.find((root) => isFolder(folderIn(root)))
  if (workspaceRoot === undefined) return null
  const isOwn = workspaceRoot === userDataDir()
  const source = workspaceRoot === getWorkspaceOverride() ? 'override' : isOwn ? 'userData-existing' : 'workspace'
  return { path: folderIn(workspaceRoot), workspaceRoot, createdJustNow: false, source }
}

/** Fails when no folder can be made. */
export function ensureAgentsDirectory(roots?: readonly string[]): AgentsDirectoryInfo {
  const found = findAgentsDirectory(roots)
  if (found) return found
  const workspaceRoot = userDataDir()
  const path = folderIn(workspaceRoot)
  mkdirSync(path, { recursive: true })
  return { path, workspaceRoot, createdJustNow: true, source: 'userData-new' }
}

/** Only a file of the agents folder, whatever folder the given path names: it may come from another computer, or from a stranger. */
export function readAgentFile(given: string, roots?: readonly string[]): { path: string; text: string } {
  const name = basename(given.replaceAll('\\', '/'))
  const folder = findAgentsDirectory(roots)
  const path = resolve(folder?.path ?? userDataDir(), name)
  if (!folder || !name.endsWith('.md') || dirname(path) !== resolve(folder.path)) throw new Error('it is no file of the agents folder')
  if (statSync(path).size > LARGEST) throw new Error('it is too large')
  return { path, text: readFileSync(path, 'utf8') }
}
export const slugOf = (path: string): string => basename(path.replaceAll('\\', '/')).replace(/\.md$/, '')

export function listAvailableAgents(
  describe: (text: string) => { name?: string; description?: string },
  roots?: readonly string[],
): AgentListing {
  const folder = findAgentsDirectory(roots)
  if (!folder) return { source: 'none', agentsDir: null, workspaceRoot: null, agents: [] }
  const agents = readdirSync(folder.path)
    .filter((name) => name.endsWith('.md'))
    .flatMap((file) => {
      try {
        const { path, text } = readAgentFile(file, roots)
        const { name, description } = describe(text)
        const slug = slugOf(file)
        return [{ slug, path, name: name ?? slug, description: description ?? '' }]
      } catch {
        return []
      }
    })
    .sort((a, b) => a.name.localeCompare(b.name))
  return { source: folder.source, agentsDir: folder.path, workspaceRoot: folder.workspaceRoot, agents }
}
