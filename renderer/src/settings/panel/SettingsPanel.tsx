// The settings: sections at the side, the blocks of the chosen one beside them. Blocks come from files of their own and all load
// with the panel, so that none arrives late and moves the others.
import { useLayoutEffect, useRef, useState } from 'react'
import { SETTINGS_SECTIONS } from '../../lib/catalogue/settingsSections.ts'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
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

export default function SettingsPanel() {
  const section = useSettingsPanel((state) => state.section)
  const body = useRef<HTMLDivElement>(null)
  const entry = useRef<HTMLButtonElement>(null)
  const chosen = SETTINGS_SECTIONS.find(({ id }) => id === section)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another section begins at its top
  useLayoutEffect(() => {
    if (body.current) body.current.scrollTop = 0
  }, [section])

  const [groups, setGroups] = useState<readonly HTMLElement[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each section has groups of its own
  useLayoutEffect(() => setGroups([...(body.current?.querySelectorAll<HTMLElement>('h3') ?? [])]), [section])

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
