// Makes and changes a tag, and shows at every change what it would hold.
import { useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { describeMailFilter, type InboxRules } from '../../../../shared/mailFilter.ts'
import type { InboxItem, MailTag } from '../../../../shared/records/mail.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useBegunEdits } from '../../lib/kit/begunEdits.ts'
import { Check } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { carriesTag, useMailTagStore } from '../store/tagStore.ts'
import { useCountByRules } from '../store/wholeInbox.ts'
import styles from './organise.module.css'
import { TAG_COLOURS, tagTone } from './tagColours.ts'

export interface TagSubject {
  tag: MailTag | null
  seed?: { name: string; from: string[] }
}
const terms = (text: string) => text.split(',').flatMap((term) => term.trim() || [])

interface Props extends TagSubject {
  messages: readonly InboxItem[]
  onClose(): void
}

export function MailTagEditor({ tag, seed, messages, onClose }: Props) {
  const { create, update, remove } = useMailTagStore.getState()
  const start = () => ({
    name: tag?.name ?? seed?.name ?? '',
    colour: tag ? tagTone(tag.colour) : 'sky',
    from: (tag?.rules.from ?? seed?.from ?? []).join(', '),
    subject: (tag?.rules.subject ?? []).join(', '),
    unreadOnly: tag?.rules.unreadOnly ?? false,
    withAttachments: tag?.rules.withAttachments ?? false,
    nodeId: tag?.nodeId ?? '',
  })
  const { edits, set, isChanged, forget } = useBegunEdits(`mail tag ${tag?.id ?? seed?.name ?? ''}`, start)
  const { name, colour, from, subject, unreadOnly, withAttachments, nodeId } = edits
  const [saving, setSaving] = useState(false)
  const nodes = useNodeStore((state) => state.nodes)
  const places = listOpenDesks(nodes).sort((a, b) => a.title.localeCompare(b.title))

  const rules: Partial<InboxRules> = {
    from: terms(from),
    subject: terms(subject),
    ...(unreadOnly && { unreadOnly }),
    ...(withAttachments && { withAttachments }),
  }
  const edited = { rules, pinned: tag?.pinned ?? [], excluded: tag?.excluded ?? [] }
  const loaded = messages.filter((message) => carriesTag(message, edited)).length
  const hasRules = Boolean(rules.from?.length || rules.subject?.length || unreadOnly || withAttachments)

  const held = useCountByRules(hasRules ? rules : null) ?? loaded

  async function run(change: () => Promise<void>) {
    setSaving(true)
    try {
      await change()
      close()
    } catch {
      showNotice({ text: 'The tag could not be saved. Please try again.', icon: 'error' }, 8000)
      setSaving(false)
    }
  }
  const save = () => {
    const draft = { name: name.trim(), colour, rules, nodeId: nodeId || null }
    void run(() => (tag ? update(tag.id, draft) : create(draft)))
  }
  const close = () => {
    forget()
    onClose()
  }
  const leave = async () => {
    if (!isChanged || (await askToConfirm({ title: 'Discard your changes?', confirmLabel: 'Discard', danger: true }))) close()
  }
  return (
    <Dialog
      title={tag ? 'Edit tag' : 'New tag'}
      width={480}
      onClose={() => void leave()}
      onEnter={saving || !name.trim() ? undefined : save}
      corner={<IconButton icon="close" label="Close" onClick={() => void leave()} />}
      actions={
        <>
          {tag && (
            <Button tone="plain" className={styles.delete} disabled={saving} onClick={() => void run(() => remove(tag.id))}>
              Delete tag
            </Button>
          )}
          <Button onClick={close}>Cancel</Button>
          <Button tone="primary" disabled={saving || !name.trim()} onClick={save}>
            {tag ? 'Save' : 'Create tag'}
          </Button>
        </>
      }
    >
      <div className={styles.editor}>
        <p>Nothing moves on your mail server — a tag is a way of looking at your inbox.</p>
        <TextField label="Name" value={name} onChange={(text) => set({ name: text })} />
        <fieldset className={styles.swatches}>
          <legend>Colour</legend>
          {TAG_COLOURS.map((one) => (
            <label key={one} title={one}>
              <input type="radio" name="tag-colour" aria-label={one} checked={colour === one} onChange={() => set({ colour: one })} />
              <span className={styles.disc} style={toneStyle(one)} />
            </label>
          ))}
        </fieldset>
        <fieldset className={styles.rules}>
          <legend>What goes in here. Terms are separated by commas; any one of them matching is enough.</legend>
          <TextField label="From — name, address, or a whole domain" value={from} onChange={(text) => set({ from: text })} />
          <TextField label="Subject contains" value={subject} onChange={(text) => set({ subject: text })} />
          <div className={styles.checks}>
            <Check label="Unread only" checked={unreadOnly} onChange={(on) => set({ unreadOnly: on })} />
            <Check label="Has an attachment" checked={withAttachments} onChange={(on) => set({ withAttachments: on })} />
          </div>
          <p role="status">
            <strong>{hasRules ? describeMailFilter(rules) : 'Only what you tag by hand'}</strong>
            <br />
            {held ? `${counted(held, 'message')} in your inbox` : 'Nothing in your inbox matches this yet.'}
          </p>
        </fieldset>
        <SelectField
          label="About a desk or task (optional)"
          hint="Linking it means this mail and that work are the same subject. The desk keeps its own copy of this view."
          value={nodeId}
          onChange={(id) => set({ nodeId: id })}
          options={[
            { value: '', label: 'Not about anything in particular' },
            ...places.map(({ id, title }) => ({ value: id, label: title || 'Untitled desk' })),
          ]}
        />
      </div>
    </Dialog>
  )
}
