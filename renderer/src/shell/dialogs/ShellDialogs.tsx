// The small dialogs behind the words at the right of the footer.

import { useEffect } from 'react'
import { shortcutLabel, shortcutOf } from '../../../../shared/commands.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { api } from '../../lib/api/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { formatFullDay, formatFullMoment } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Kbd } from '../../lib/kit/Kbd.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { openCommandPalette } from '../../lib/services/commandPalette.ts'
import { openShortcuts } from '../../lib/shortcuts/overlay.ts'
import { layers } from '../../lib/view/overlay.ts'
import { markChangesSeen, type ReleaseNote, type ReleaseTag, releaseNotes } from './changelog.ts'
import styles from './ShellDialogs.module.css'
import { useShellDialog } from './shellDialog.ts'
import { WhatsNewNotice } from './WhatsNewNotice.tsx'

const texts = import.meta.glob<string>('./terms.txt', { query: '?raw', import: 'default', eager: true })
const terms = Object.values(texts)[0] ?? 'No terms come with this build.'

/** The footer's words stand beside the sign-in page too. */
const ABOVE_SIGN_IN = layers['overlay-picker']

export default function ShellDialogs() {
  const { dialog, hide } = useShellDialog()
  if (dialog === 'changelog') return <Changelog onClose={hide} />
  if (dialog === 'whats-new') return <WhatsNewNotice onClose={hide} />
  if (dialog === 'help') return <Help onClose={hide} />
  return (
    <Closable title="Terms of Use" onClose={hide}>
      <p className={styles.terms}>{terms}</p>
    </Closable>
  )
}

/** For a build without a help centre: what helps inside the window. */
function Help({ onClose }: { onClose: () => void }) {
  const ways = [
    { icon: 'search', label: 'Find anything or run a command', end: shortcutLabel(['mod', 'k'], api.platform), run: openCommandPalette },
    { icon: 'keyboard', label: 'Keyboard shortcuts', end: shortcutOf('keyboardShortcuts', api.platform), run: openShortcuts },
    { icon: 'cloud_sync', label: 'Back up or restore your work', run: () => openSettings('data') },
    { icon: 'play_circle', label: 'Take a tour / replay onboarding', run: () => dispatchEvent(new Event('zv:onboarding-hub')) },
  ]
  return (
    <Closable title="Help & support" onClose={onClose}>
      <p>Everything can be reached by its name, and every step can be undone.</p>
      <div className={styles.ways}>
        {ways.map(({ icon, label, end, run }) => (
          <Row
            key={label}
            icon={icon}
            label={label}
            end={end && <Kbd>{end}</Kbd>}
            onClick={() => {
              onClose()
              run()
            }}
          />
        ))}
      </div>
    </Closable>
  )
}

function Closable({ title, onClose, children }: { title: string; onClose: () => void; children: React.ReactNode }) {
  return (
    <Dialog title={title} z={ABOVE_SIGN_IN} onClose={onClose} actions={<Button onClick={onClose}>Close</Button>}>
      {children}
    </Dialog>
  )
}

function Changelog({ onClose }: { onClose: () => void }) {
  useEffect(markChangesSeen, [])
  return (
    <Dialog
      title={
        <span className={styles.title}>
          <SymbolIcon name="auto_awesome" size={18} />
          What’s new in OmbrixDesk
        </span>
      }
      label="What’s new in OmbrixDesk"
      width={520}
      z={ABOVE_SIGN_IN}
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      actions={
        <>
          <span className={styles.last}>You’re up to date.</span>
          <Button onClick={onClose}>Close</Button>
        </>
      }
    >
      {releaseNotes.length === 0 && <p>Nothing is listed for this version yet.</p>}
      <ul className={styles.notes}>
        {releaseNotes.map((note) => (
          <Release key={`${note.date} ${note.title}`} {...note} />
        ))}
      </ul>
    </Dialog>
  )
}

const tags: Record<ReleaseTag, { text: string; tint: string }> = {
  feature: { text: 'New', tint: '#8b5cf6' },
  polish: { text: 'Polish', tint: '#10b981' },
  fix: { text: 'Fix', tint: '#f59e0b' },
  design: { text: 'Design', tint: '#f43f5e' },
}

function Release({ date, tag, title, highlights }: ReleaseNote) {
  const at = new Date(date).getTime()
  return (
    <li>
      <p className={styles.when}>
        {tag && <Chip tint={tags[tag].tint}>{tags[tag].text}</Chip>}
        <time dateTime={date} data-tip={formatFullMoment(at)}>
          {formatFullDay(at)} · {formatTimeAgo(date)}
        </time>
      </p>
      <h3>{title}</h3>
      <ul className={styles.highlights}>
        {highlights.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </li>
  )
}
