import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { playHapticCue } from './haptics.ts'
import { readSoundPrefs, setActiveSoundWidget, updateSoundPrefs } from './preferences.ts'
import { playCompletionFanfare, playTone, playTypingClick, previewSoundPack } from './sounds.ts'

/** The frequencies that were asked for. */
const heard: number[] = []
class Param {
  value = 0
  setValueAtTime(value: number) {
    this.value = value
  }
  exponentialRampToValueAtTime(value: number) {
    if (value <= 0) throw new RangeError('An exponential ramp cannot reach 0.')
  }
}
class Node {
  frequency = new Param()
  detune = new Param()
  gain = new Param()
  connect = (to: unknown) => to
  start() {
    heard.push(this.frequency.value)
  }
  stop() {}
}
class Context {
  state = 'running'
  currentTime = 0
  createOscillator = () => new Node()
  createGain = () => new Node()
}

let core: FakeCore
vi.stubGlobal('AudioContext', Context)
beforeEach(() => {
  heard.length = 0
  core = answerCalls({ haptics: { available: () => true, fire: () => true } })
})
afterEach(() => {
  updateSoundPrefs(readSoundPrefs(null))
  setActiveSoundWidget(null)
})

test('preferences are read field by field', () => {
  const stored = { enabled: 'yes', volume: 3, typingClick: true, typingClickStyle: 'gong' }
  expect(readSoundPrefs(JSON.stringify(stored))).toEqual({
    enabled: true,
    volume: 1,
    typingClick: true,
    typingClickStyle: 'soft',
    quietWhileWidgetActive: false,
  })
  expect(readSoundPrefs('{')).toEqual(readSoundPrefs(null))
})

test('sounds follow the preferences, thumps and the trackpad less so', async () => {
  playCompletionFanfare()
  expect(heard.splice(0)).toEqual([523, 659, 784, 1047])
  playTypingClick()
  expect(heard).toEqual([])
  previewSoundPack('soft')
  expect(heard.splice(0)).toEqual([180])

  updateSoundPrefs({ quietWhileWidgetActive: true, volume: 0 })
  setActiveSoundWidget('w')
  playTone()
  expect(heard).toEqual([])
  playHapticCue('success')
  expect(heard.splice(0)).toEqual([140, 220])

  updateSoundPrefs({ enabled: false })
  playHapticCue()
  expect(heard).toEqual([])
  await vi.waitFor(() => expect(core.argsOf('haptics:fire')).toEqual([['success'], ['light']]))
  expect(core.argsOf('haptics:available')).toHaveLength(1)
})
