// Today's hours in a narrow place beside something else.
import { startOfDay } from '../../../shared/workItems/due.ts'
import { useNow } from '../focusLists/index.ts'
import { WeekTimeGrid } from './grid/WeekTimeGrid.tsx'

export const CompactCalendarPanel = ({ fill = true }: { fill?: boolean }) => (
  <WeekTimeGrid compact fill={fill} days={1} weekStart={startOfDay(useNow())} />
)
