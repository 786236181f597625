import { CompactCalendarPanel } from '../../calendar/index.ts'
import { HomeCard } from '../cards/HomeCard.tsx'

export default () => (
  <HomeCard title="Calendar" icon="calendar_month" tone="violet">
    <CompactCalendarPanel />
  </HomeCard>
)
