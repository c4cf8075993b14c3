/*
 * Shows the voicemail dialog of one line and saves what was chosen there. LineDialog loads the
 * values through readVoicemail, hands them to the form as one object, and takes edits back through
 * change as partial fields. The voice tiles and the greeting field below it hold no values of
 * their own; the greeting being edited is also what a voice preview reads aloud. Previews go
 * through a map shared by the whole module, so it outlives the dialog and is emptied on a reset.
 */
import { Input, Select } from 'antd'

import './voices.css'
import { useState } from 'react'

import { onReset, sameSession } from '#renderer/data/kept/resets.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { ControlRow, MasterSwitch } from '#renderer/lineDialogs/FormParts.tsx'
import { LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { spokenUrl } from '#renderer/lines/spokenUrl.ts'
import { Tiles } from '#renderer/numbers/Tiles.tsx'
import {
  DEFAULT_RING_SECONDS,
  DEFAULT_VOICE,
  GREETING_MAX,
  greetingTemplates,
  RING_OPTIONS,
  VOICE_TIERS,
} from '#shared/lines/lineSettings.ts'
import { numberOrNull, recordOf, textOf } from '#shared/values/read.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlayIcon, StopIcon } from '#ui/icons/icons.ts'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { usePreview } from '#ui/usePreview.ts'

/**
 * The form's values. They carry the names of the stored fields, so write can pass most of them on
 * unchanged.
 */
interface Voicemail {
  voicemail_enabled: boolean
  voicemail_ring_seconds: number
  /** Null until one is chosen, where the stored voice is missing or unknown. */
  voicemail_voice: string | null
  /**
   * Empty when there is none; write turns a blank greeting back into null.
   */
  voicemail_greeting: string
}

/**
 * Fills the gaps of a stored record. Only a stored false turns voicemail off, so a line that never
 * had the setting shows it as on, and a missing ring time becomes DEFAULT_RING_SECONDS.
 */
async function readVoicemail(lineId: string): Promise<Voicemail> {
  const stored = recordOf(await window.kivo.lines.getSettings(lineId))
  // A stored voice that no tier offers is dropped here, since no tile could show it as chosen.
  const known = VOICE_TIERS.flatMap(({ voices }) => voices).find(({ id }) => id === stored.voicemail_voice)
  return {
    voicemail_enabled: stored.voicemail_enabled !== false,
    voicemail_ring_seconds: numberOrNull(stored.voicemail_ring_seconds) ?? DEFAULT_RING_SECONDS,
    voicemail_voice: known?.id ?? null,
    voicemail_greeting: textOf(stored.voicemail_greeting),
  }
}

/**
 * While the voice is null, the form shows DEFAULT_VOICE but write leaves the field out. Saving
 * another setting therefore doesn't replace a voice this dialog doesn't know.
 */
export function VoicemailSettingsModal(props: LineModalProps) {
  const { id } = props.line
  return (
    <LineDialog
      {...props}
      title="Voicemail"
      width={700}
      savedText="Voicemail settings saved"
      failure="Failed to save voicemail settings"
      read={() => readVoicemail(id)}
      write={({ voicemail_voice, ...voicemail }) =>
        window.kivo.lines.update(id, {
          ...voicemail,
          ...(voicemail_voice && { voicemail_voice }),
          voicemail_greeting: voicemail.voicemail_greeting.trim() || null,
        })
      }
    >
      {(voicemail, change) => (
        <>
          <MasterSwitch
            title="Enable voicemail"
            note="Callers can leave a message when you don't answer"
            checked={voicemail.voicemail_enabled}
            onChange={(voicemail_enabled) => change({ voicemail_enabled })}
          />
          {voicemail.voicemail_enabled && (
            <>
              <ControlRow title="Ring before voicemail" note="How long the device rings first">
                <Select
                  aria-label="Ring before voicemail"
                  popupMatchSelectWidth={false}
                  options={RING_OPTIONS}
                  labelRender={({ value }) => `${String(value)} seconds`}
                  value={voicemail.voicemail_ring_seconds}
                  onChange={(voicemail_ring_seconds) => change({ voicemail_ring_seconds })}
                />
              </ControlRow>
              <Voices
                voice={voicemail.voicemail_voice ?? DEFAULT_VOICE}
                greeting={voicemail.voicemail_greeting}
                onChange={(voicemail_voice) => change({ voicemail_voice })}
              />
              <Greeting
                greeting={voicemail.voicemail_greeting}
                onChange={(voicemail_greeting) => change({ voicemail_greeting })}
              />
            </>
          )}
        </>
      )}
    </LineDialog>
  )
}

/** Greetings already read aloud, by voice and text. */
const spoken = new Map<string, string>()
onReset(() => spoken.clear())

/**
 * Returns the audio URL of a text in a voice and asks for it only when the map has none. Failures
 * are thrown on to the caller and leave nothing in the map.
 */
async function cachedSpeech(voice: string, text: string): Promise<string> {
  const key = `${voice}::${text}`
  // Must be taken before the await, as it marks the session in which the request began.
  const isCurrent = sameSession()
  const url = spoken.get(key) ?? (await spokenUrl(voice, text))
  // A reset during the request has already emptied the map. Without this check the late answer
  // would put the earlier session's greeting back.
  if (isCurrent()) spoken.set(key, url)
  return url
}

interface VoicesProps {
  voice: string
  greeting: string
  onChange: (voice: string) => void
}

/**
 * Voice tiles, each with a button that previews the current greeting. usePreview knows which voice
 * is playing; step adds how far that preview got, which decides between loader and stop icon and
 * picks the error text.
 */
function Voices({ voice, greeting, onChange }: VoicesProps) {
  const [step, setStep] = useState<'fetching' | 'fetched' | 'sounding'>('fetching')
  const { playing, failed, play, stop } = usePreview(() => setStep('sounding'))

  // Picking another tile ends a running preview, so the voice heard doesn't differ from the voice
  // chosen.
  function choose(chosen: string) {
    stop()
    onChange(chosen)
  }

  // A second press on the playing voice just stops it. Otherwise the voice is also chosen, so a
  // preview changes the form as well.
  function listen(chosen: string) {
    if (playing === chosen) return stop()
    onChange(chosen)
    // The last preview may have left step at 'sounding', which would hide the loader and give a
    // failed request the wrong error text.
    setStep('fetching')
    play(chosen, async () => {
      // Trimmed as in write, so the preview reads what would be saved, and blanks around the text
      // don't make a second map entry.
      const url = await cachedSpeech(chosen, greeting.trim())
      // From here on a failure concerns playback, no longer the request.
      setStep('fetched')
      return url
    })
  }

  function previewButton(id: string, label: string) {
    // step alone isn't enough: it starts as 'fetching' before anything plays, and it is shared by
    // all the buttons.
    const fetching = playing === id && step === 'fetching'
    return (
      <ActionButton
        look="icon"
        className="kivo-voices__play"
        aria-label={`${playing === id ? 'Stop' : 'Play'} ${label}`}
        disabled={fetching}
        onClick={() => listen(id)}
      >
        {fetching ? (
          <KivoLoader size={16} label="Loading the voice preview" />
        ) : playing === id ? (
          <StopIcon size={16} />
        ) : (
          <PlayIcon size={16} />
        )}
      </ActionButton>
    )
  }

  return (
    <Labelled label="Voice">
      <Hint>Choose a voice for your greeting. Tap play to preview.</Hint>
      <div className="kivo-voices">
        {VOICE_TIERS.map(({ tierLabel, voices }) => (
          <div key={tierLabel}>
            <p className="kivo-text-caption kivo-voices__tier">{tierLabel}</p>
            <Tiles
              aria-label={tierLabel}
              columns={3}
              tiles={voices.map(({ id, label, description, gender }) => ({
                value: id,
                label,
                description: dots(description, gender === 'female' ? '♀' : '♂'),
                extra: previewButton(id, label),
              }))}
              value={voice}
              onChange={choose}
            />
          </div>
        ))}
      </div>
      <ErrorLine>{failed && (step === 'fetching' ? 'Voice preview not available' : 'Failed to play audio')}</ErrorLine>
    </Labelled>
  )
}

/**
 * The template shown is derived from the text itself: editing one character of a template makes it
 * 'Custom', and typing its exact words selects it again.
 */
function Greeting({ greeting, onChange }: { greeting: string; onChange: (greeting: string) => void }) {
  const practice = useLoad({
    key: ['numbers', 'practiceName'],
    // Uses || so that an empty display name also falls through to the next name.
    load: async () => {
      const session = await window.kivo.auth.getSession()
      return session?.practice_display_name || session?.practice_name || 'our practice'
    },
  })
  // Until the name has loaded, the templates are built with 'our practice', so the match below can
  // change once it arrives.
  const templates = greetingTemplates(practice.data ?? 'our practice')
  const chosen = templates.find(({ value }) => value === greeting)?.label ?? 'Custom'
  return (
    <Labelled
      label="Greeting"
      action={
        <Select
          size="small"
          aria-label="Greeting template"
          popupMatchSelectWidth={false}
          options={templates.map(({ label }) => ({ value: label, label }))}
          value={chosen}
          onChange={(label: string) => onChange(templates.find((one) => one.label === label)?.value ?? '')}
        />
      }
    >
      <Input.TextArea
        aria-label="Greeting"
        rows={3}
        maxLength={GREETING_MAX}
        placeholder="Enter a custom greeting..."
        value={greeting}
        onChange={({ target }) => onChange(target.value)}
      />
    </Labelled>
  )
}
