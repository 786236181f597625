import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { newSigner, type SignRequest } from '../../../../shared/automation/sign.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { Agreement } from './Agreement.tsx'
import { useSignRequestStore } from './signStore.ts'

afterEach(cleanup)

test('a signer who was removed does not come back into an agreement that was sent', async () => {
  const signers = ['Ngozi', 'Bo'].map((name, order) => newSigner(name, order))
  const request = {
    id: 'lease',
    title: 'Lease',
    body: 'Rent',
    status: 'draft',
    signers,
    audit: [],
    certificate: null,
  } as unknown as SignRequest
  const core = answerCalls({ sign: { update: (_, patch) => ({ ...request, ...patch }) as SignRequest } })
  render(<Agreement request={request} />)
  fireEvent.click(screen.getByLabelText('Remove Bo'))
  await expect.poll(() => useUndoStore.getState().past.length).toBe(1)
  useSignRequestStore.setState({ requests: [{ ...request, status: 'out_for_signature' }] })
  await expect(useUndoStore.getState().undo()).rejects.toThrow()
  expect(useUndoStore.getState().toast).toMatchObject({ kind: 'undo', failed: true })
  expect(core.argsOf('sign:update')).toHaveLength(1)
})
