import styles from './Brand.module.css'

/** The mark and the name at the top left. */
export function Brand() {
  return (
    <div className={styles.brand}>
      <svg width="20" height="20" viewBox="200 150 522 772" aria-hidden="true">
        <linearGradient id="brand-paint" gradientUnits="userSpaceOnUse" x1="0" x2="0" y1="190" y2="882">
          <stop stopColor="#a38cf3" />
          <stop offset="1" stopColor="#7c66e8" />
        </linearGradient>
        <g fill="url(#brand-paint)">
          <rect x="298.5" y="382" width="100" height="500" rx="50" />
          <rect x="523.5" y="382" width="100" height="500" rx="50" />
          <rect x="298.5" y="189.9" width="100" height="98.7" rx="31.8" />
          <rect x="523.5" y="189.9" width="100" height="98.7" rx="31.8" />
        </g>
      </svg>
      OmbrixDesk
    </div>
  )
}
