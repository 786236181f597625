// The button that makes a link. It takes a moment, since the service keeps what the link shows.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './ShareDialog.module.css'

export const MakeLink = ({ isBusy, make }: { isBusy: boolean; make: () => unknown }) => (
  <Button className={styles.make} disabled={isBusy} onClick={make}>
    {isBusy && <SymbolIcon name="progress_activity" size={16} className={styles.turning} />}
    {isBusy ? 'Generating…' : 'Create link & copy'}
  </Button>
)
