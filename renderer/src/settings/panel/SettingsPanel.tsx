// The settings: sections at the side, the blocks of the chosen one beside them. Blocks come from files of their own and all load
// with the panel, so that none arrives late and moves the others.
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { SETTINGS_SECTIONS } from '../../lib/catalogue/settingsSections.ts'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { useLeaveByPalette } from '../../lib/services/leaveByPalette.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { closeSettings, showSection, useSettingsPanel } from './panelStore.ts'
import styles from './SettingsPanel.module.css'

const blocks = Object.entries(import.meta.glob<{ block?: SettingsBlock }>('../../**/*.block.tsx', { eager: true }))
  .flatMap(([path, { block }]) => {
    if (block) return [{ ...block, path }]
    console.error(`[settings] ${path} exports no "block"`)
    return []
  })
  .sort((a, b) => a.order - b.order)

/** A section with so many groups begins with their names, and each leads there. */
const LONG = 6

/** The headings of what is shown. Some groups appear only once they know what they have to offer. */
function useGroups(body: RefObject<HTMLElement | null>): readonly HTMLElement[] {
  const [groups, setGroups] = useState<readonly HTMLElement[]>([])
  useLayoutEffect(() => {
    const place = body.current
    if (!place) return
    const read = () => {
      const found = [...place.querySelectorAll<HTMLElement>('h3')]
      setGroups((known) => (found.length === known.length && found.every((one, at) => one === known[at]) ? known : found))
    }
    read()
    const observer = new MutationObserver(read)
    observer.observe(place, { childList: true, subtree: true })
    return () => observer.disconnect()
  }, [body])
  return groups
}

export default function SettingsPanel() {
  const section = useSettingsPanel((state) => state.section)
  const body = useRef<HTMLDivElement>(null)
  const entry = useRef<HTMLButtonElement>(null)
  const chosen = SETTINGS_SECTIONS.find(({ id }) => id === section)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another section begins at its top
  useLayoutEffect(() => {
    if (body.current) body.current.scrollTop = 0
  }, [section])

  const groups = useGroups(body)

  useLeaveByPalette(closeSettings)
  // Before the dialog gives the focus to the first entry.
  useLayoutEffect(() => entry.current?.focus(), [])

  return (
    <ModalDialog label="Settings" onClose={closeSettings} className={styles.panel} testId="settings">
      <nav aria-label="Sections" onKeyDown={(event) => moveFocus(event, 'button')}>
        <h2>Settings</h2>
        {SETTINGS_SECTIONS.map(({ id, label, icon }) => (
          <button
            key={id}
            ref={id === section ? entry : undefined}
            type="button"
            aria-current={id === section ? 'page' : undefined}
            aria-label={label}
            data-testid={`settings-section-${id}`}
            className={join(styles.entry, id === section && styles.current)}
            onClick={() => showSection(id)}
          >
            <SymbolIcon name={icon} size={18} />
            <span>{label}</span>
          </button>
        ))}
      </nav>
      <div className={styles.side}>
        <div className={styles.title}>
          <h2 className={styles.heading}>{chosen?.label}</h2>
          <IconButton icon="close" label="Close settings" onClick={closeSettings} />
        </div>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a part that scrolls must be reached by keyboard */}
        <section ref={body} className={styles.body} tabIndex={0} aria-label={chosen?.label} data-testid="settings-body">
          {groups.length >= LONG && (
            <p className={styles.contents}>
              {groups.map((heading) => (
                <Button key={heading.textContent} small onClick={() => heading.scrollIntoView({ block: 'start', behavior: 'smooth' })}>
                  {heading.textContent}
                </Button>
              ))}
            </p>
          )}
          {blocks
            .filter((block) => block.section === section)
            .map(({ path, component: Block }) => (
              <ErrorBoundary key={path} scope="piece">
                <Block />
              </ErrorBoundary>
            ))}
        </section>
      </div>
    </ModalDialog>
  )
}
