// Shown once after an update: what the new version brings.
import { useEffect } from 'react'
import { BrandLogo } from '../../lib/brand/BrandLogo.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { markWhatsNewShown, whatsNew } from './changelog.ts'
import styles from './ShellDialogs.module.css'

export function WhatsNewNotice({ onClose, entry = whatsNew[0] }: { onClose: () => void; entry?: (typeof whatsNew)[number] }) {
  useEffect(() => {
    if (entry) markWhatsNewShown(entry.version)
  }, [entry])
  if (!entry) return null
  const { version, summary, highlights, links = [] } = entry
  return (
    <Dialog
      title="What’s new"
      label={`What’s new in OmbrixDesk v${version}`}
      // It comes by itself, perhaps while somebody writes already.
      waits
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      actions={
        <Button tone="primary" onClick={onClose}>
          Got it
        </Button>
      }
    >
      <p className={styles.when}>
        <BrandLogo height={14} motion="once" />
        Updated v{version}
      </p>
      {summary && <p>{summary}</p>}
      <ul className={styles.checked}>
        {highlights.map((line) => (
          <li key={line}>
            <SymbolIcon name="check" size={16} />
            {line}
          </li>
        ))}
      </ul>
      {links.length > 0 && <p className={styles.when}>Learn more</p>}
      {links.map(({ label, href }) => (
        <Button key={href} tone="plain" iconEnd="open_in_new" onClick={() => window.open(href, '_blank', 'noopener')}>
          {label}
        </Button>
      ))}
    </Dialog>
  )
}
