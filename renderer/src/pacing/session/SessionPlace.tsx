import styles from './session.module.css'

export const SESSION_PLACE = 'focus-session-place'

/** The room of a running session in the top bar. Whatever stands beside it gives way, and nothing is covered. */
export const SessionPlace = () => <div id={SESSION_PLACE} className={styles.place} />
