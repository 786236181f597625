import { expect, test, vi } from 'vitest'
import { answerCalls } from './fakeApi.ts'
import { api } from './index.ts'

test('the page asks through one object, and a test answers in place of the core', async () => {
  const core = answerCalls({ nodes: { staleDesks: () => [] } })
  expect(window.api).toBe(api)
  expect(await api.nodes.staleDesks()).toEqual([])
  await expect(api.documents.list()).rejects.toThrow('"documents:list"')
  core.answer({ documents: { listComments: (id) => [{ id } as never] } })
  expect(await api.documents.listComments('d1')).toEqual([{ id: 'd1' }])
  expect(core.argsOf('docComments:list')).toEqual([['d1']])

  const heard = vi.fn()
  const end = api.snippets.onChanged(heard)
  core.tell('snippets:changed', 's1')
  end()
  core.tell('snippets:changed', 's2')
  expect(heard.mock.calls).toEqual([['s1']])
})
