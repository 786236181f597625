import { expect, test } from 'vitest'
import { classifyDrm, isWidevineKeySystem, type ModuleState, parseVmpMarker, readEvidence, type VmpState } from './classify.ts'

const refused = { kind: 'mksa-rejected', keySystem: 'com.widevine.alpha.x', name: 'NotSupportedError' }
const late = { kind: 'licence-failed', how: 'no-licence' }
const site = (code: string) => ({ kind: 'site-error', site: 'netflix', code })

test.each<[object, ModuleState, VmpState, string]>([
  [refused, 'installing', 'unknown', 'widevine-missing: Widevine is still downloading'],
  [refused, 'ready', 'none', 'none'],
  [{ ...refused, keySystem: 'com.widevine' }, 'unsupported', 'none', 'none'],
  [late, 'unsupported', 'none', 'widevine-missing: this copy of OmbrixDesk has no Widevine'],
  [late, 'ready', 'none', 'vmp-refused: no licence arrived'],
  [late, 'ready', 'unknown', 'licence-error: no licence arrived'],
  [
    { ...late, how: 'key-status', status: 'output-restricted' },
    'ready',
    'production',
    'licence-error: the licence reported "output-restricted"',
  ],
  [{ ...late, how: 'other' }, 'ready', 'production', 'none'],
  [site('M7121-1331-ABC12'), 'ready', 'development', 'vmp-refused: Netflix error M7121-1331-ABC12'],
  [site('M7111-1331'), 'ready', 'development', 'none'],
  [site('XM7702-1003'), 'ready', 'development', 'none'],
])('%j with the module %s and the signature %s: %s', (raw, state, vmp, expected) => {
  const evidence = readEvidence(raw)
  const verdict = evidence && classifyDrm(evidence, { cdm: { state, version: null, error: null }, vmp })
  expect(verdict ? `${verdict.reason}: ${verdict.detail}` : 'none').toBe(expected)
})

test('names and markers are read to the letter', () => {
  expect(['com.widevine.alpha', 'com.widevine.alphabet'].map(isWidevineKeySystem)).toEqual([true, false])
  expect(['{"vmp":"none"}', '{"vmp":"Production"}', 'no', null].map(parseVmpMarker)).toEqual(['none', 'unknown', 'unknown', 'unknown'])
})
