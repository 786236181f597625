// The link from an item back to the mail it came from. The id of the message decides; its number may name another one later.
const PREFIX = 'ombrix://mail/'

export const mailLink = ({ uid, messageId }: { uid: number; messageId: string | null }): string =>
  `${PREFIX}${uid}${messageId ? `?id=${encodeURIComponent(messageId)}` : ''}`

export function parseMailLink(link: string): { uid: number; messageId: string | null } | null {
  if (!link.startsWith(PREFIX) || !URL.canParse(link)) return null
  const { pathname, searchParams } = new URL(link.slice('ombrix:'.length), 'https://mail')
  const uid = Number(pathname.slice(1))
  return Number.isSafeInteger(uid) && uid > 0 ? { uid, messageId: searchParams.get('id') } : null
}
