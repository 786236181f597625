// What the user is told about everything that a link leaves out.
import type { SiteOmission } from '../../../../bridge/families/shares.ts'
import { OMITTED_NOT_HERE, type OmittedFile } from '../../../../shared/sharing/bundle.ts'
import { LINK_SHARE_LIMIT_WORDS, linkMegabytes } from '../../../../shared/sharing/linkSize.ts'
import type { PrivateKeptWidget } from '../../../../shared/sharing/privateKinds.ts'

const MOST_NAMED = 4
const joined = (parts: readonly string[]) =>
  parts.length < 2 ? parts.join('') : `${parts.slice(0, -1).join(', ')} and ${parts[parts.length - 1]}`

export function describePrivateKept(kept: readonly PrivateKeptWidget[]): string {
  if (!kept.length) return ''
  const named = kept.slice(0, MOST_NAMED).map(({ label, title }) => (title.trim() ? `${label} “${title.trim()}”` : label))
  const list = joined(kept.length > MOST_NAMED ? [...named, `${kept.length - MOST_NAMED} more`] : named)
  const [are, places] = kept.length === 1 ? ['It is private', 'its place; its'] : ['They are private', 'their place; their']
  return `Kept on this computer: ${list}. ${are}, so the link shows a note in ${places} instructions, secrets, messages and people never leave here.`
}

const KILOBYTE = 1024
function sized({ name, sizeBytes }: OmittedFile): string {
  if (sizeBytes <= 0) return name
  const size = sizeBytes < 100 * KILOBYTE ? `${Math.max(1, Math.round(sizeBytes / KILOBYTE))} KB` : linkMegabytes(sizeBytes)
  return `${name} (${size})`
}
export function describeFilesOmitted(files: readonly OmittedFile[]): string {
  const missing = files.filter(({ why }) => why === OMITTED_NOT_HERE)
  const large = files.filter(({ why }) => why !== OMITTED_NOT_HERE)
  const parts = [
    large.length ? `Left out because a link can carry at most ${LINK_SHARE_LIMIT_WORDS}: ${large.map(sized).join(', ')}.` : '',
    missing.length ? `Left out because the file is not on this computer: ${missing.map(sized).join(', ')}.` : '',
  ]
  return parts.filter(Boolean).join(' ')
}

const ended = (text: string) => (/[.!?]$/.test(text) ? text : `${text}.`)
export function describeSitesOmitted(sites: readonly SiteOmission[]): string {
  return sites.map(({ host, why }) => (why.startsWith(host) ? ended(why) : `${host} shows as a link: ${ended(why)}`)).join(' ')
}

interface LeftOut {
  privateKept: readonly PrivateKeptWidget[]
  filesOmitted: readonly OmittedFile[]
  sitesOmitted: readonly SiteOmission[]
}
export const describeLeftOut = ({ privateKept, filesOmitted, sitesOmitted }: LeftOut): string =>
  [describePrivateKept(privateKept), describeFilesOmitted(filesOmitted), describeSitesOmitted(sitesOmitted)].filter(Boolean).join(' ')
