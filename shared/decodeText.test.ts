import { expect, test } from 'vitest'
import { decodeText } from './decodeText.ts'

const bytes = (text: string) => new TextEncoder().encode(text)
const latin = (text: string) => Uint8Array.from(text, (sign) => sign.charCodeAt(0))

test.each([
  ['UTF-8', bytes('Müller, Kraków'), 'Müller, Kraków'],
  ['UTF-8 with a mark', bytes('\ufeffMüller'), 'Müller'],
  ['an older program', latin('Müller & Söhne, Köln'), 'Müller & Söhne, Köln'],
  [
    'UTF-8 with a damaged letter',
    Uint8Array.of(...bytes('Müller & Söhne, K'), 0xf6, ...bytes('ln, Straße')),
    'Müller & Söhne, K\ufffdln, Straße',
  ],
  ['UTF-8 that ends within a letter', bytes('Grüße aus Köln – ü').subarray(0, -1), 'Grüße aus Köln – \ufffd'],
  ['UTF-16', Uint8Array.of(0xff, 0xfe, 0xfc, 0), 'ü'],
])('%s', (_what, file, text) => expect(decodeText(file)).toBe(text))
