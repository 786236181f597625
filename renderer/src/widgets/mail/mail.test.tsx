import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { MailTag } from '../../../../shared/records/mail.ts'
import { effectiveRules, readMailFilter, rulesOfDesk } from './filterContent.ts'
import { MailMessageBody } from './MailThreadWidget.tsx'
import { parseMailThreadContent, splitQuotedHistory } from './threadContent.ts'

afterEach(cleanup)

test('a pinned conversation survives whatever its content holds', () => {
  expect(parseMailThreadContent('{"uids":["1",2,2.5],"mode":"all","subject":""}')).toEqual({ mode: 'one', uids: [2] })
  expect(parseMailThreadContent('[')).toEqual({ mode: 'one', uids: [] })
})

test.each([
  ['Yes.\r\n\r\nOn Tue, 3 Mar 2026, Sam wrote:\r\n> No?', 'Yes.'],
  ['> quoted first\nand more', '> quoted first\nand more'],
  ['Look\nfrom: x\nFrom: Sam', 'Look\nfrom: x'],
  ['Look\n___________\nbelow', 'Look'],
])('%j shows %j', (text, main) => expect(splitQuotedHistory(text).main).toBe(main))

test('the history below an answer opens on a press', () => {
  render(<MailMessageBody body={'Yes.\n> No?\n> Sure?'} />)
  act(() => void fireEvent.click(screen.getByText('Show 2 more lines of quoted history')))
  screen.getByText(/> Sure\?/)
})

test('a desk has its own filter, else that of its tag, else its name', () => {
  const desk = { id: 'd', title: 'The Ridge St auction' }
  const tag = { name: 'Auction', nodeId: 'd', rules: { from: ['agent.example'] } } as unknown as MailTag
  const own = readMailFilter('{"rules":{"subject":["kiln"]}}').rules
  expect(effectiveRules(own, [tag], desk)).toMatchObject({ rules: { subject: ['kiln'] }, tag: null })
  expect(effectiveRules(null, [tag], desk)).toMatchObject({ rules: { from: ['agent.example'] }, tag })
  expect(effectiveRules(null, [], desk).rules).toEqual(rulesOfDesk('Ridge auction'))
})
