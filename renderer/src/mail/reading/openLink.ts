// Where a link of a letter leads: a page to the browser, an address into a new message.
import { openAddress } from '../../lib/services/openAddress.ts'
import { writeMail } from '../compose/writeMail.ts'

export function openMailLink(link: string): Promise<void> {
  if (/^(https?:|www\.)/i.test(link)) return openAddress(/^www\./i.test(link) ? `https://${link}` : link)
  const address = link.startsWith('mailto:') ? link : `mailto:${link}`
  if (!URL.canParse(address)) return openAddress(link)
  const { pathname, searchParams } = new URL(address)
  const to = decodeURIComponent(pathname)
    .split(',')
    .filter((one) => one.trim())
  return writeMail({ to, subject: searchParams.get('subject') ?? '', text: searchParams.get('body') ?? '' })
}
