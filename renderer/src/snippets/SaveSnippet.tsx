// Keeps what is selected as a piece that can be used again.
import { type KeyboardEvent, useState } from 'react'
import { PERSONAL_ORG_ID } from '../../../shared/records/common.ts'
import type { SnippetScope } from '../../../shared/records/snippet.ts'
import { snippetBodyIsEmpty } from '../../../shared/snippetBodies.ts'
import { ORG_REACH_NOTE, SNIPPET_KIND_ICONS, SNIPPET_KIND_LABELS } from '../../../shared/snippets/kinds.ts'
import { summarizeSnippetBody } from '../../../shared/snippets/summary.ts'
import { api } from '../lib/api/index.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { TextField } from '../lib/kit/Field.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Segmented } from '../lib/kit/Tabs.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { type SaveRequest, useSnippetDialogs } from './dialogs.ts'
import styles from './SaveSnippet.module.css'
import { useSnippetStore } from './snippetStore.ts'

export default function SaveSnippet() {
  const request = useSnippetDialogs(({ saving }) => saving)
  if (!request) return null
  const close = () => {
    useSnippetDialogs.setState({ saving: null })
    request.onClosed?.()
  }
  return <SaveSnippetDialog {...request} onClose={close} />
}

const SAVE_KEYS = api.platform === 'darwin' ? 'Cmd+Enter' : 'Ctrl+Enter'

const Optional = ({ children }: { children: string }) => <span className={styles.optional}>{children}</span>

export function SaveSnippetDialog({
  body,
  suggestedName = '',
  notKept,
  onSaved,
  onClose,
}: Omit<SaveRequest, 'onClosed'> & { onClose: () => void }) {
  const isPersonal = useOrgStore(({ activeOrgId }) => activeOrgId === PERSONAL_ORG_ID)
  const [name, setName] = useState(suggestedName)
  const [description, setDescription] = useState('')
  const [tags, setTags] = useState('')
  const [scope, setScope] = useState<SnippetScope>('personal')
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const isEmpty = snippetBodyIsEmpty(body)

  const save = async () => {
    if (saving) return
    if (!name.trim()) return setError('Give the snippet a name so you can find it later.')
    setError(null)
    setSaving(true)
    const list = tags
      .split(',')
      .map((tag) => tag.trim())
      .filter(Boolean)
    const draft = {
      kind: body.kind,
      name: name.trim(),
      description: description.trim(),
      body,
      tags: list,
      scope: isPersonal ? 'personal' : scope,
    } as const
    const saved = await useSnippetStore.getState().save({ ...draft, tags: [...list] })
    setSaving(false)
    if (!saved) return setError(useSnippetStore.getState().error ?? 'The snippet could not be saved.')
    onSaved?.(saved.id)
    onClose()
    showNotice({ text: `Saved “${saved.name}” as a snippet.`, icon: 'check_circle' }, 5000)
  }
  const leave = async () => {
    const isWritten = description.trim() || tags.trim()
    if (!isWritten || (await askToConfirm({ title: 'Discard what you typed?', confirmLabel: 'Discard', danger: true }))) onClose()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const isInField = event.target instanceof HTMLInputElement && event.target.type === 'text'
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !(isInField || event.metaKey || event.ctrlKey)) return
    event.preventDefault()
    void save()
  }
  const actions = !isEmpty && (
    <>
      <small className={styles.hint}>{SAVE_KEYS}</small>
      <Button tone="primary" icon="bookmark_add" disabled={saving} onClick={() => void save()}>
        {saving ? 'Saving…' : 'Save snippet'}
      </Button>
    </>
  )
  return (
    <Dialog
      title="Save as snippet"
      width={460}
      z={260}
      onClose={() => void leave()}
      corner={<IconButton icon="close" label="Close" onClick={() => void leave()} />}
      actions={actions || undefined}
      testId="snippet-save"
    >
      {isEmpty ? (
        <p className={styles.empty}>There is nothing in the selection to save. Select some content first.</p>
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: a key of its fields
        <div className={styles.form} onKeyDown={onKeyDown}>
          <div className={styles.preview}>
            <SymbolIcon name={SNIPPET_KIND_ICONS[body.kind]} size={20} />
            <div>
              <strong>{SNIPPET_KIND_LABELS[body.kind]}</strong>
              <p>{summarizeSnippetBody(body)}</p>
            </div>
          </div>
          {notKept && <p className={styles.notKept}>{notKept}</p>}
          <TextField
            label="Name"
            autoFocus
            onFocus={(event) => event.target.select()}
            placeholder="Payment terms, Pricing table, Sign-off block…"
            value={name}
            onChange={setName}
            error={error}
          />
          <TextField
            label={
              <>
                Description <Optional>(optional)</Optional>
              </>
            }
            placeholder="When to use this"
            value={description}
            onChange={setDescription}
          />
          <TextField
            label={
              <>
                Tags <Optional>(comma separated, optional)</Optional>
              </>
            }
            placeholder="legal, proposal"
            value={tags}
            onChange={setTags}
          />
          {!isPersonal && (
            <div>
              <Segmented<SnippetScope>
                label="Who can use it"
                value={scope}
                onChange={setScope}
                options={[
                  { value: 'personal', label: 'Just me' },
                  { value: 'org', label: 'Mark as organisation-wide' },
                ]}
              />
              {scope === 'org' && <p className={styles.note}>{ORG_REACH_NOTE}</p>}
            </div>
          )}
        </div>
      )}
    </Dialog>
  )
}
