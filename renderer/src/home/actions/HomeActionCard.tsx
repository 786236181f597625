// The wide form of a card that does one thing: what it is for, and the press that begins it.

import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import type { EntityRef } from '../../lib/catalogue/entityVisual.ts'
import { Row } from '../../lib/kit/Row.tsx'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import { HomeCard } from '../cards/HomeCard.tsx'

interface Props {
  title: string
  blurb: string
  icon: string
  tone: Tone
  entity: EntityRef
  /** What the press does, in a word. */
  action: string
  testid?: string
  onPress: () => unknown
}

export const HomeActionCard = ({ title, blurb, icon, tone, entity, action, testid, onPress }: Props) => (
  <HomeCard title={title} icon={icon} tone={tone}>
    <Row
      lead={<EntityIcon {...entity} size={22} fallback={icon} style={toneStyle(tone)} />}
      label={title}
      detail={blurb}
      end={`${action} ›`}
      data-testid={testid}
      onClick={onPress}
    />
  </HomeCard>
)
