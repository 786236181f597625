// Where a link of a letter leads: a page to the browser, an address into a new message, and one of a meeting into its room.
import { roomOfLink } from '../../../../shared/meetings/room.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { joinByLink } from '../../lib/services/meetingRoom.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { writeMail } from '../compose/writeMail.ts'

/** Anybody can write such a link. */
async function joinFromLetter(link: string): Promise<void> {
  const isWanted = await askToConfirm({
    title: 'Join this meeting?',
    body: 'Whoever is there sees and hears you as soon as you join.',
    confirmLabel: 'Join',
  })
  if (isWanted) joinByLink(link)
}

export function openMailLink(link: string): Promise<unknown> {
  if (roomOfLink(link)) return joinFromLetter(link)
  if (/^(https?:|www\.)/i.test(link)) return openAddress(/^www\./i.test(link) ? `https://${link}` : link)
  const address = link.startsWith('mailto:') ? link : `mailto:${link}`
  if (!URL.canParse(address)) return openAddress(link)
  const { pathname, searchParams } = new URL(address)
  // Addresses in plain texts are written as they are, "50%off@…" too.
  const to = decodeURIComponent(pathname.replace(/%(?![\da-f]{2})/gi, '%25'))
    .split(',')
    .filter((one) => one.trim())
  return writeMail({ to, subject: searchParams.get('subject') ?? '', text: searchParams.get('body') ?? '' })
}
