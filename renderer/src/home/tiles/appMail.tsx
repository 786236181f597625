// The newest messages, as this computer keeps them.
import { useEffect, useState } from 'react'
import type { InboxItem } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { mailDate } from '../../mail/index.ts'
import { Empty, HomeCard } from '../cards/HomeCard.tsx'

const MOST = 12
const EVERY_MS = 60_000

/** null until they are known; a failure leaves what was shown. */
function useNewest(): { items: readonly InboxItem[]; fault: string | null } | null {
  const [state, setState] = useState<{ items: readonly InboxItem[]; fault: string | null } | null>(null)
  useEffect(() => {
    let isHere = true
    const load = async () => {
      const answer = await api.mail.listStored(MOST).catch((error: unknown) => ({ ok: false as const, error: String(error) }))
      if (!isHere) return
      if (answer.ok) setState({ items: answer.items, fault: null })
      else setState((before) => before ?? { items: [], fault: answer.error })
    }
    void load()
    const timer = setInterval(load, EVERY_MS)
    return () => {
      isHere = false
      clearInterval(timer)
    }
  }, [])
  return state
}

export default function MailTile() {
  const newest = useNewest()
  const open = (uid?: number) => useViewStore.getState().goMail(uid === undefined ? undefined : String(uid))
  return (
    <HomeCard title="Mail" icon="mail" tone="rose" action={{ label: 'Open', run: () => open() }}>
      {newest?.items.map(({ uid, fromName, fromAddress, subject, date, seen }) => {
        const from = fromName || fromAddress
        return (
          <Row
            key={uid}
            label={seen ? from : <b>{from}</b>}
            detail={subject || '(no subject)'}
            end={mailDate(date)}
            onClick={() => open(uid)}
          />
        )
      })}
      {newest && !newest.items.length && (
        <>
          <Empty>{newest.fault ?? 'No messages here.'}</Empty>
          <Button style={{ margin: 'auto auto 0 0' }} onClick={() => open()}>
            Open Mail
          </Button>
        </>
      )}
    </HomeCard>
  )
}
