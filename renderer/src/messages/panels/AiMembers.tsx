// The AI members of an organisation: the one that is built in, with the organisation's key, and further ones with a role.
import { useState } from 'react'
import type { BotRole } from '../../../../shared/service/messages.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextArea, TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { spent } from '../../lib/kit/sendLine.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { askChat, chatResult } from '../store/requests.ts'
import { orFail } from './orFail.ts'
import styles from './panels.module.css'
import { useChatResult } from './useChatResult.ts'

const NOT_SUPPORTED =
  "Server-side AI replies are not enabled on this workspace's server yet, so @ombri cannot reply. Once the server is configured for it, add your key here."

export function AiMemberSection({ orgId }: { orgId: string }) {
  const { loaded, set } = useChatResult('getAiMemberStatus', { orgId })
  const [key, setKey] = useState('')
  const [busy, setBusy] = useState(false)
  const [said, setSaid] = useState<string | null>(null)
  if (loaded.state !== 'ready') return null
  const { configured, serverSupported } = loaded.result

  async function run(name: 'saveAiMemberKey' | 'removeAiMemberKey', done: string, failed: string): Promise<void> {
    const { token } = useMessagingStore.getState()
    if (!token) return
    setBusy(true)
    const isSaving = name === 'saveAiMemberKey'
    const ok = isSaving ? await chatResult(token, name, { orgId, key: key.trim() }) : await chatResult(token, name, { orgId })
    setBusy(false)
    setSaid(ok ? done : failed)
    if (!ok) return
    setKey(spent(key, ''))
    set({ configured: isSaving, serverSupported })
  }
  return (
    <section>
      <h3>
        AI member (@ombri) <small>{configured ? 'Active' : 'Not configured'}</small>
      </h3>
      {!serverSupported ? (
        <p>{NOT_SUPPORTED}</p>
      ) : (
        <>
          <p>
            Paste your organisation's Anthropic API key. Mention @ombri in any channel and it replies as a member. The key is stored
            encrypted and is never shown again.
          </p>
          <div className={styles.ask}>
            <TextField
              type="password"
              autoComplete="off"
              aria-label="Anthropic API key"
              placeholder={configured ? 'sk-ant-… (replaces the key)' : 'sk-ant-…'}
              value={key}
              onChange={(text) => {
                setKey(text)
                setSaid(null)
              }}
            />
            <Button
              disabled={busy || !key.trim()}
              onClick={() => void run('saveAiMemberKey', 'Key saved. @ombri can now reply in this workspace.', 'Could not save the key.')}
            >
              Save
            </Button>
            {configured && (
              <Button
                tone="plain"
                disabled={busy}
                onClick={() =>
                  void run(
                    'removeAiMemberKey',
                    'Key removed. @ombri will stay quiet until a new key is added.',
                    'Could not remove the key.',
                  )
                }
              >
                Remove
              </Button>
            )}
          </div>
          {said && <p role="status">{said}</p>}
        </>
      )}
    </section>
  )
}

const EMPTY = { handle: '', name: '', instructions: '' }

export function AiTeammatesSection({ orgId }: { orgId: string }) {
  const { loaded, load } = useChatResult('listBotRoles', { orgId })
  const [form, setForm] = useKeptWords(`AI teammate ${orgId}`, EMPTY)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const { handle, name, instructions } = form

  async function add(): Promise<void> {
    const { token } = useMessagingStore.getState()
    if (!token) return
    setBusy(true)
    const given = { orgId, handle: handle.trim(), name: name.trim(), instructions: instructions.trim() }
    const answer = await askChat(token, 'createBotRole', given)
    setBusy(false)
    const refused = answer.ok ? (answer.result.ok ? null : (answer.result.error ?? 'Could not add this agent.')) : answer.error
    setError(refused)
    if (refused) return
    setForm(spent(form, EMPTY))
    await load()
  }
  async function remove({ handle: own, name: called, instructions: role }: BotRole): Promise<void> {
    const run = async (work: (token: string) => Promise<unknown>) => {
      const { token } = useMessagingStore.getState()
      const done = token ? !!(await work(token)) : false
      await load()
      return done
    }
    // Brought back it has another id.
    const takeAway = () =>
      run(async (token) => {
        const found = (await chatResult(token, 'listBotRoles', { orgId }))?.find((one) => one.handle === own)
        return found && chatResult(token, 'deleteBotRole', { orgId, botRoleId: found.id })
      })
    const bringBack = () =>
      run(async (token) => (await chatResult(token, 'createBotRole', { orgId, handle: own, name: called, instructions: role }))?.ok)
    if (await takeAway()) recordUndoWithToast({ label: `Remove @${own}`, undo: orFail(bringBack), redo: orFail(takeAway) })
  }
  return (
    <section>
      <h3>AI teammates</h3>
      <p>Add named AI members beyond @ombri. Mention one by its handle in any channel and it replies in its role.</p>
      {loaded.state === 'ready' &&
        loaded.result.map((role) => (
          <article key={role.id} className={styles.line}>
            <span>
              @{role.handle} <small>{role.name}</small>
            </span>
            <Button small tone="plain" onClick={() => void remove(role)}>
              Remove
            </Button>
          </article>
        ))}
      <div className={styles.pair}>
        <TextField
          aria-label="Handle"
          placeholder="handle"
          value={handle}
          error={error}
          onChange={(text) => {
            setForm({ ...form, handle: text })
            setError(null)
          }}
        />
        <TextField aria-label="Name" placeholder="Name" value={name} onChange={(text) => setForm({ ...form, name: text })} />
      </div>
      <TextArea
        aria-label="Role"
        rows={2}
        placeholder="What is this agent's role? (e.g. research questions and summarise findings)"
        value={instructions}
        onChange={(text) => setForm({ ...form, instructions: text })}
      />
      <Button className={styles.end} disabled={busy || !handle.trim() || !name.trim()} onClick={() => void add()}>
        Add agent
      </Button>
    </section>
  )
}
