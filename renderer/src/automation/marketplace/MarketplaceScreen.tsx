// Starter templates, added with one press.
import { useState } from 'react'
import type { TemplateItem } from '../../../../shared/automation/templates.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { counted } from '../dashboard/figures.ts'
import { openMade } from '../lib/openMade.ts'
import { messageOf } from '../lib/recordStore.ts'
import { TEMPLATE_CATEGORIES } from './cards.ts'
import styles from './Marketplace.module.css'

interface Note {
  key: string
  text: string
  isBad: boolean
  created: readonly TemplateItem[]
}

export default function MarketplaceScreen() {
  const [busy, setBusy] = useState<ReadonlySet<string>>(new Set())
  const [note, setNote] = useState<Note | null>(null)
  const apply = async (key: string) => {
    setNote(null)
    setBusy((before) => new Set(before).add(key))
    try {
      const { ok, created, error } = await api.marketplace.apply(key)
      const text = ok ? `Added ${counted(created.length, 'item')}` : error || 'Could not apply the template.'
      setNote({ key, text, isBad: !ok, created })
    } catch (fault) {
      setNote({ key, text: `Could not apply the template: ${messageOf(fault)}`, isBad: true, created: [] })
    } finally {
      setBusy((before) => new Set([...before].filter((one) => one !== key)))
    }
  }
  return (
    <div className={styles.page} data-testid="marketplace-screen">
      <PageHeader title="Marketplace" subtitle="Built-in starter templates you can add to your workspace with one click" />
      <p className={styles.about}>
        Each template creates real tables, reports, automations or knowledge entries you can edit or delete like anything else.
      </p>
      {TEMPLATE_CATEGORIES.map(({ name, cards }) => (
        <section key={name}>
          <h2>{name}</h2>
          <ul>
            {cards.map((card) => (
              <li key={card.key}>
                <SymbolIcon name={card.icon} size={20} />
                <h3>{card.name}</h3>
                <p>{card.description}</p>
                <ul>
                  {card.creates.map((line) => (
                    <li key={line} className={styles.line}>
                      <SymbolIcon name="add" size={14} />
                      {line}
                    </li>
                  ))}
                </ul>
                <footer>
                  <Button
                    disabled={busy.has(card.key)}
                    aria-label={`Add to workspace: ${card.name}`}
                    // The second press of a double click would add all of it again.
                    onClick={(event) => event.detail < 2 && void apply(card.key)}
                  >
                    {busy.has(card.key) ? 'Adding…' : 'Add to workspace'}
                  </Button>
                  {note?.key === card.key && (
                    <span role={note.isBad ? 'alert' : 'status'} className={note.isBad ? styles.bad : styles.good}>
                      {note.text}
                    </span>
                  )}
                  {note?.key === card.key &&
                    note.created.map((item) => (
                      <Button key={item.id} small tone="plain" onClick={() => openMade(item)}>
                        Open “{item.title}”
                      </Button>
                    ))}
                </footer>
              </li>
            ))}
          </ul>
        </section>
      ))}
    </div>
  )
}
