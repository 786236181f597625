// The heading of the page: who it is for, which day it is, and what that day asks for.

import { useEffect, useState } from 'react'
import { formatLongWeekday } from '../../lib/dates.ts'
import { everyMinute } from '../../lib/everyMinute.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { accountName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { itemsDueToday, wokenItems } from '../../workItems/index.ts'
import { desksDueToday } from '../cards/dueDesks.ts'
import styles from './Greeting.module.css'

const NUMBERS = ['Nothing', 'One thing', 'Two things', 'Three things', 'Four things', 'Five things', 'Six things']

export function greetingAt(hour: number): string {
  if (hour < 12) return 'Good morning'
  return hour < 18 ? 'Good afternoon' : 'Good evening'
}
export const dueSentence = (count: number) => `${NUMBERS[count] ?? `${count} things`} ${count > 1 ? 'are' : 'is'} due today.`
export const DUE_BUT_SNOOZED = 'What is due today is snoozed.'

/** The time, taken anew every minute. */
function useMinute(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => everyMinute(() => setNow(Date.now())), [])
  return now
}

export function Greeting({ isNew }: { isNew: boolean }) {
  const now = useMinute()
  const account = useAccountStore((state) => state.account)
  const { items, loaded } = useWorkItemStore()
  const nodes = useNodeStore((state) => state.nodes)
  const due = itemsDueToday(items, now).length + desksDueToday(nodes, items, now).length
  const isSnoozed = due === 0 && itemsDueToday(wokenItems(items, now), now).length > 0
  const [name = ''] = account ? accountName(account).split(' ') : []
  return (
    <div className={styles.greeting}>
      <h1>
        {greetingAt(new Date(now).getHours())}
        {name && `, ${name}`} <SymbolIcon name="waving_hand" size={26} />
      </h1>
      <p>
        {formatLongWeekday(now)}.{!isNew && loaded && ` ${isSnoozed ? DUE_BUT_SNOOZED : dueSentence(due)}`}
      </p>
    </div>
  )
}
