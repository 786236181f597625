import type { CSSProperties } from 'react'
import styles from './Appearance.module.css'

type Colours = readonly [string, string, string]
const half = ([chrome, canvas, surface]: Colours) => ({ '--frame': chrome, '--desk': canvas, '--paper': surface }) as CSSProperties

export const ThemePicture = ({ colours, other }: { colours: Colours; other?: Colours }) => (
  <span className={styles.picture} aria-hidden="true">
    {[colours, ...(other ? [other] : [])].map((each) => (
      <span key={each[1]} style={half(each)}>
        <i />
      </span>
    ))}
  </span>
)
