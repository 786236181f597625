// Lets the AI name a topic for each card. A late answer for other cards is dropped.
import { useEffect, useMemo, useRef, useState } from 'react'
import { isObject } from '../../../../../shared/records/common.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import { textOfWidget } from '../../menus/widgetText.ts'
import { isShownInViews } from '../viewParts.ts'

interface Topics {
  map: Readonly<Record<string, string>>
  loading: boolean
  error: string | null
  needsKey: boolean
}
const none: Topics = { map: {}, loading: false, error: null, needsKey: false }
const MOST_TEXT = 400
const FAILED = 'Could not group by topic.'

async function askForTopics(cards: readonly Widget[]): Promise<Topics> {
  const items = cards.map((card) => ({ id: card.id, title: widgetDisplayTitle(card), text: textOfWidget(card).slice(0, MOST_TEXT) }))
  try {
    const answer: unknown = await api.ai.groupByTopic(items)
    if (!isObject(answer) || answer.ok !== true) {
      const { error, needsApiKey } = isObject(answer) ? answer : {}
      return { ...none, error: typeof error === 'string' && error ? error : FAILED, needsKey: needsApiKey === true }
    }
    const given = isObject(answer.topicByWidget) ? Object.entries(answer.topicByWidget) : []
    return { ...none, map: Object.fromEntries(given.filter((entry): entry is [string, string] => typeof entry[1] === 'string')) }
  } catch {
    return { ...none, error: FAILED }
  }
}

export function useTopics(widgets: readonly Widget[], isOn: boolean): Topics & { again: () => void } {
  const cards = useMemo(() => (isOn ? widgets.filter(isShownInViews) : []), [widgets, isOn])
  // Which cards there are, not what is written in them: each question may cost money.
  const signature = cards.map(({ id }) => id).join()
  const [topics, setTopics] = useState(none)
  const [round, setRound] = useState(0)
  const latest = useRef(cards)
  latest.current = cards
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once for each set of cards, and when the user asks again
  useEffect(() => {
    if (!isOn || !signature) return setTopics(none)
    let left = false
    setTopics((before) => ({ ...before, loading: true, error: null, needsKey: false }))
    void askForTopics(latest.current).then((next) => !left && setTopics(next))
    return () => {
      left = true
    }
  }, [isOn, signature, round])
  return { ...topics, again: () => setRound((before) => before + 1) }
}
