/*
 * Builds the sound section of the advanced settings. Its controls hold no state of their own: they
 * show the stored preferences, and a change goes back as an update of one field, which returns
 * through the subscription and renders the section again. The first switch disables the controls
 * below it, and the sound packs appear only while both sounds and the typing click are on.
 */
import { useSyncExternalStore } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { getSoundPrefs, SOUND_PACKS, subscribeSoundPrefs, updateSoundPrefs } from '../../lib/sound/preferences.ts'
import { previewSoundPack } from '../../lib/sound/sounds.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, SliderRow, Tile, Tiles, ToggleRow } from '../panel/pieces.tsx'
import styles from './Sounds.module.css'

/**
 * The order here is the order of the groups on the page. A pack whose family is missing from this
 * list gets no tile, so a new family needs an entry here.
 */
const families = [
  { family: 'tactile', title: 'Tactile', note: 'Physical key feel' },
  { family: 'ambient', title: 'Ambient · spacey', note: 'Low impact, breathy, dopamine' },
] as const

function SoundSettings() {
  // getSoundPrefs has to return the same object until a preference changes: React compares
  // snapshots by identity, and a fresh object at each call would make it render over and over.
  const prefs = useSyncExternalStore(subscribeSoundPrefs, getSoundPrefs)
  return (
    <Group title="Sounds" testId="sounds">
      <ToggleRow
        label="Sounds of the interface"
        description="Short sounds that confirm what you did."
        checked={prefs.enabled}
        onChange={(enabled) => updateSoundPrefs({ enabled })}
      />
      <SliderRow
        label="Volume"
        value={prefs.volume}
        min={0}
        max={1}
        step={0.05}
        format={(value) => `${Math.round(value * 100)}%`}
        disabled={!prefs.enabled}
        onChange={(volume) => updateSoundPrefs({ volume })}
      />
      <ToggleRow
        label="Quiet while I work in a widget"
        checked={prefs.quietWhileWidgetActive}
        disabled={!prefs.enabled}
        onChange={(quietWhileWidgetActive) => updateSoundPrefs({ quietWhileWidgetActive })}
      />
      <ToggleRow
        label="Click while typing"
        checked={prefs.typingClick}
        disabled={!prefs.enabled}
        onChange={(typingClick) => updateSoundPrefs({ typingClick })}
      />
      {prefs.enabled &&
        prefs.typingClick &&
        families.map(({ family, title, note }) => (
          <div key={family} className={styles.family}>
            <h4>
              {title} <span>{note}</span>
            </h4>
            <Tiles label={title} columns={3}>
              {SOUND_PACKS.filter((pack) => pack.family === family).map(({ value, label, blurb }) => (
                <Tile
                  key={value}
                  title={label}
                  text={blurb}
                  chosen={prefs.typingClickStyle === value}
                  testId={`sound-pack-${value}`}
                  onChoose={() => {
                    // The preview gets the pack by value, so the sound does not wait for the new
                    // preference to come back through a render.
                    updateSoundPrefs({ typingClickStyle: value })
                    previewSoundPack(value)
                  }}
                >
                  {prefs.typingClickStyle !== value && <SymbolIcon name="play_arrow" size={16} className={styles.play} />}
                </Tile>
              ))}
            </Tiles>
          </div>
        ))}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'advanced', order: 75, component: SoundSettings }
