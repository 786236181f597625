// The address of a link, and the button that copies it.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './ShareDialog.module.css'

export function LinkBox({ address, isCopied, copy }: { address: string; isCopied: boolean; copy: () => void }) {
  return (
    <div className={styles.linkBox}>
      <input
        readOnly
        value={address.replace(/^https?:\/\//, '')}
        aria-label="Address of the link"
        onFocus={(event) => event.target.select()}
      />
      <Button small tone="plain" data-tip="Copy link" className={isCopied ? styles.copied : undefined} onClick={copy}>
        {isCopied && <SymbolIcon name="check" size={16} />}
        {isCopied ? 'Copied' : 'Copy'}
      </Button>
    </div>
  )
}
