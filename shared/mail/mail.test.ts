import { expect, test } from 'vitest'
import { folderFor, isCategoryName, isReservedFolder } from './folders.ts'
import { asMailLine, readThreading, readUnsubscribe, repairLine } from './headers.ts'
import { normalizeMailSubject } from './subject.ts'
import { pageOfUids, uidRange } from './uids.ts'

test.each([
  ['Re: [3] FW: Budget', 'budget'],
  ['AW: Re[2]: Budget', 'budget'],
  ['Re: [4711] Printer', '[4711] printer'],
  ['[4711] Printer', '[4711] printer'],
])('%s belongs to “%s”', (subject, shared) => expect(normalizeMailSubject(subject)).toBe(shared))

test('pages go down by number, whatever has been deleted between', () => {
  const all = Array.from({ length: 100 }, (_, k) => k + 1)
  const pages = [undefined, 61, 21].map((before) => pageOfUids(all, 40, before))
  expect(pages.map(({ uids, ...page }) => [uids[0], uids.at(-1), page])).toEqual([
    [61, 100, { hasMore: true, nextCursor: 61 }],
    [21, 60, { hasMore: true, nextCursor: 21 }],
    [1, 20, { hasMore: false, nextCursor: 1 }],
  ])
  expect(pageOfUids([], 40)).toEqual({ uids: [], hasMore: false, nextCursor: null })
  expect(uidRange([8, 7, 5, 1, 2, 3, 3])).toBe('1:3,5,7:8')
})

test('a thread is read over folded lines', () => {
  const headers = 'References: <a@x>\r\n <b@x>\r\n\t<c@x>\r\nIn-Reply-To: <c@x> (yours)\r\nList-Post: <mailto:l@x>\r\n'
  expect(readThreading(headers)).toEqual({ inReplyTo: '<c@x>', references: ['<a@x>', '<b@x>', '<c@x>'] })
  expect(readThreading('Subject: In-Reply-To: <a@x>')).toEqual({ inReplyTo: null, references: [] })
})

test.each([
  ['List-Unsubscribe: <http://x.org/u>, <mailto:u@x.org>\nList-Unsubscribe-Post: List-Unsubscribe=One-Click', 'mailto:u@x.org', false],
  ['List-Unsubscribe: <mailto:u@x.org>,\n <https://x.org/u>\nList-Unsubscribe-Post: List-Unsubscribe=One-Click', 'https://x.org/u', true],
  ['List-Unsubscribe: <https://x.org/u>', 'https://x.org/u', false],
  ['List-Unsubscribe: <http://x.org/u>', undefined, false],
])('%s', (headers, target, oneClick) => {
  const { unsubscribe, oneClickUnsubscribe } = readUnsubscribe(headers)
  expect([unsubscribe?.target, oneClickUnsubscribe]).toEqual([target, oneClick])
})

test('a sender cannot write a second line or turn the text round', () => {
  expect(asMailLine('Invoice\r\n--8<--\u202egnp.exe\u0000 ')).toBe('Invoice --8<--gnp.exe')
})

test('words whose encoding nobody named are read by what their bytes look like', () => {
  const headers = 'From: "Jörg Müller" <joerg@x.org>\r\nSubject: Grüße aus\r\n Köln\r\n'
  expect(repairLine('Gr\ufffd\ufffde aus K\ufffdln', headers, 'subject')).toBe('Grüße aus Köln')
  expect(repairLine('J\ufffdrg M\ufffdller', headers, 'from')).toBe('Jörg Müller')
  expect(repairLine('Hello', headers, 'subject')).toBe('Hello')
})

test('folders are found by duty first, then by name', () => {
  const folder = (path: string, specialUse: string | null = null) => ({ path, name: path, specialUse, reserved: isReservedFolder(path) })
  expect(folderFor('archive', [folder('All Mail'), folder('Old', '\\Archive')])).toEqual({ path: 'Old', exists: true })
  expect(folderFor('archive', [folder('INBOX'), folder('All Mail')])).toEqual({ path: 'All Mail', exists: true })
  expect(folderFor('junk', [folder('INBOX')])).toEqual({ path: 'Junk', exists: false })
  expect(['Invoices', 'Spam', ' ', 'a/b', 'x'.repeat(61), 'x'.repeat(60)].map(isCategoryName)).toEqual([
    true,
    false,
    false,
    false,
    false,
    true,
  ])
})
