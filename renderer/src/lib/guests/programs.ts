// Links of a site that no page answers: to a telephone, a mail program or another program. Only what the application's own links may
// open is opened.
import { showNotice } from '../notice/notices.ts'
import { showCopyManually } from '../services/copyManually.ts'
import { openAddress } from '../services/openAddress.ts'

const NOTICE_MS = 12_000

export function followProgramLink(address: string): void {
  const [scheme = '', rest = ''] = address.split(/:(.*)/s)
  if (/^mailto$/i.test(scheme)) return void openAddress(address)
  if (/^(tel|sms|callto)$/i.test(scheme)) {
    const number = rest
      .replace(/[?;].*/s, '')
      .replaceAll('%20', ' ')
      .slice(0, 40)
    const copy = () => navigator.clipboard.writeText(number).catch(() => showCopyManually('Telephone number', number))
    showNotice({ text: number, icon: 'call', action: { label: 'Copy', run: copy } }, NOTICE_MS)
    return
  }
  showNotice(
    { text: `This link is for another program (“${scheme.slice(0, 30)}”). Sites cannot open it from here.`, icon: 'block' },
    NOTICE_MS,
  )
}
