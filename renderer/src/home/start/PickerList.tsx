import { MenuRow, MenuSurface } from '../../lib/kit/Menu.tsx'
import styles from './PickerList.module.css'
import type { PickerRow } from './pickerRows.ts'
import type { Picker } from './usePicker.ts'

export const PickerList = ({ rows, highlight, setHighlight, onChoose }: Picker & { onChoose: (row: PickerRow) => void }) => (
  <MenuSurface id="home-start-picker" className={styles.list} aria-label="Jump to">
    {rows.map((row, index) => (
      <MenuRow
        key={row.key}
        icon={row.icon}
        label={row.title}
        end={row.hint}
        active={index === Math.min(highlight, rows.length - 1)}
        onMouseMove={() => index !== highlight && setHighlight(index)}
        onMouseDown={(event) => {
          // The text keeps the focus.
          event.preventDefault()
          onChoose(row)
        }}
      />
    ))}
  </MenuSurface>
)
