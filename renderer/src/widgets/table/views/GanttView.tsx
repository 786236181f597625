// Rows as bars from one date to another.
import type { TableColumn } from '../../../../../shared/records/table.ts'
import { formatFullDay, formatShortMonth } from '../../../lib/dates.ts'
import type { TableViewConfig, TableViewProps } from '../types.ts'
import { chosenColumn, columnsOfType, dateColumn, titleColumn, titleOf } from './columns.ts'
import styles from './gantt.module.css'
import { Chooser, Nothing, useGrowing } from './pieces.tsx'
import { daysOf, layTimeline } from './timeline.ts'
import views from './views.module.css'

export default function GanttView(props: TableViewProps) {
  const { schema, config, setViewConfig, addRow, addColumns } = props
  const choices = columnsOfType(schema, 'date')
  const start = chosenColumn(choices, config.ganttStartColumnId)
  const end = chosenColumn(choices, config.ganttEndColumnId, 1)
  if (!start || !end || choices.length < 2) {
    return (
      <Nothing
        icon="view_timeline"
        title="Gantt needs two date columns"
        button="Add a row anyway"
        mend={
          start
            ? { label: 'Add an end date', run: () => addColumns([dateColumn('End')]) }
            : { label: 'Add start and end', run: () => addColumns([dateColumn('Start'), dateColumn('End')]) }
        }
        addRow={addRow}
      >
        Add at least two date columns (e.g. Start and End) to use the gantt view. Each row’s bar spans from start to end.
      </Nothing>
    )
  }
  const set = (change: TableViewConfig) => setViewConfig({ ...config, ...change })
  return (
    <>
      {choices.length > 2 && (
        <div className={views.bar}>
          <Chooser label="Start:" columns={choices} chosen={start} onChange={(ganttStartColumnId) => set({ ganttStartColumnId })} />
          <Chooser label="End:" columns={choices} chosen={end} onChange={(ganttEndColumnId) => set({ ganttEndColumnId })} />
        </div>
      )}
      <Chart {...props} start={start} end={end} />
    </>
  )
}

function Chart({ schema, rows, addRow, start, end }: TableViewProps & { start: TableColumn; end: TableColumn }) {
  const timeline = layTimeline(rows, start, end)
  const { shown, end: more } = useGrowing(timeline?.bars ?? [])
  if (!timeline)
    return <Nothing icon="view_timeline" title="Add start + end dates to your rows to see them on the timeline." addRow={addRow} />
  const { at, ticks } = timeline
  const title = titleColumn(schema)
  return (
    <div className={styles.chart}>
      <header className={styles.months}>
        {ticks.map(({ time, left, width }) => (
          <span key={time} className={styles.tick} style={{ left: `${left}%`, width: `${width}%` }}>
            {formatShortMonth(time)}
          </span>
        ))}
      </header>
      {shown.map((bar) => {
        const name = titleOf(title, bar.row)
        const [from, to] = [bar.start, bar.end].map((time) => formatFullDay(time))
        return (
          <div key={bar.row.id} className={styles.line}>
            <span className={styles.name} title={name}>
              {name}
            </span>
            <div className={styles.track}>
              <b
                className={styles.bar}
                title={`${from} → ${to}`}
                style={{ left: `${at(bar.start)}%`, width: `max(6px, ${Math.max(2, at(bar.end) - at(bar.start))}%)` }}
              >
                <span className={styles.days}>{daysOf(bar)}d</span>
              </b>
            </div>
          </div>
        )
      })}
      {more}
    </div>
  )
}
