/*
 * Edits a line's voicemail switch, greeting and voice, and saves them by itself shortly after each
 * change. Touched fields are laid over the line for display and handed to `useSaver`, which sends
 * them after a delay. Leaving the sheet flushes what is still waiting, so Done closes but has no
 * save of its own. Listening plays the words and voice now on screen, whether or not they are
 * saved yet.
 */
import { Button, Input, Select } from 'antd'
import { useState } from 'react'

import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { MasterSwitch } from '#renderer/lineDialogs/FormParts.tsx'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { spokenUrl } from '#renderer/lines/spokenUrl.ts'
import { showLineChange } from '#renderer/lines/useServerLines.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { DEFAULT_VOICE, GREETING_MAX, STANDARD, VOICE_TIERS } from '#shared/lines/lineSettings.ts'
import { lowerFirst } from '#shared/values/words.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { CheckIcon, PlayIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { usePreview } from '#ui/usePreview.ts'

import { Sheet } from './Sheet.tsx'

type Changes = Pick<ServerLine, 'voicemail_enabled' | 'voicemail_greeting' | 'voicemail_voice'>

const SAVE_DELAY_MS = 500
/**
 * One group per tier, in the nested `options` form that the antd Select draws as headed groups.
 */
const VOICES = VOICE_TIERS.map(({ tierLabel, voices }) => ({
  label: tierLabel,
  options: voices.map(({ id, label, description }) => ({ value: id, label: `${label} · ${lowerFirst(description)}` })),
}))

export function VoicemailSheet({ line, onClose }: { line: ServerLine; onClose: () => void }) {
  // Only the fields that were touched are sent, so the others can't be overwritten.
  const saver = useSaver<Changes>({
    name: 'Voicemail',
    key: `lines:${line.id}:voicemail`,
    saved: {},
    delayMs: SAVE_DELAY_MS,
    failure: 'Couldn’t save',
    // The shown line changes only after the update has succeeded. If the update throws,
    // `showLineChange` is skipped.
    async save(changes) {
      await window.kivo.lines.update(line.id, changes)
      showLineChange(line.id, changes)
    },
  })
  // Starts from what the saver holds, not from an empty object, so that the display and the next
  // save agree with it.
  const [touched, setTouched] = useState(saver.value)
  const shown = { ...line, ...touched }
  // The box has its own state because an emptied box is stored as ''. Read back through `shown`,
  // that would turn into the standard greeting at once, and the box could never be cleared for
  // typing.
  const [text, setText] = useState(shown.voicemail_greeting || STANDARD)
  const preview = usePreview()
  const off = shown.voicemail_enabled === false
  const voice = shown.voicemail_voice || DEFAULT_VOICE

  // Hands over all touched fields, not just the new ones. Flip the switch and pick a voice within
  // 500 ms, and the second call still carries the switch.
  function change(fields: Changes) {
    setTouched({ ...touched, ...fields })
    saver.change({ ...touched, ...fields })
  }

  // Stores '' for the standard greeting and for blank text, so three spaces save as ''. Any other
  // text is stored as typed, with its outer spaces.
  function setGreeting(next: string) {
    setText(next)
    change({ voicemail_greeting: next === STANDARD || !next.trim() ? '' : next })
  }

  // A save that fails stays on screen. A second attempt to leave goes through.
  const close = async () => (saver.failure || (await saver.flush())) && onClose()

  // Needs a touched field as well as the status, so that a sheet opened and left alone doesn't say
  // "Saved".
  const saved = saver.status === 'saved' && Object.keys(touched).length > 0
  return (
    <Sheet
      title="Voicemail greeting"
      onClose={() => void close()}
      error={
        saver.failure && (
          <>
            {saver.failure.text} <LinkButton onClick={() => void saver.flush()}>Try again</LinkButton>
          </>
        )
      }
      footerNote={<span role="status">{saved && <Hint icon={<CheckIcon size={14} />}>Saved</Hint>}</span>}
      footerActions={
        <Button type="primary" onClick={() => void close()}>
          Done
        </Button>
      }
    >
      <p>What callers hear on {nameOfLine(line, 'this line')} before they leave a message.</p>
      <MasterSwitch
        title="Take voicemails on this line"
        note="When off, callers can’t leave a message."
        checked={!off}
        onChange={(voicemail_enabled) => change({ voicemail_enabled })}
      />
      <Labelled
        label="What it says"
        action={<LinkButton onClick={() => setGreeting(STANDARD)}>Use the standard greeting</LinkButton>}
      >
        <Input.TextArea
          aria-label="What it says"
          autoSize={{ minRows: 3, maxRows: 8 }}
          maxLength={GREETING_MAX}
          placeholder={STANDARD}
          disabled={off}
          value={text}
          onChange={({ target }) => setGreeting(target.value)}
        />
        <Hint>Read aloud by the voice below</Hint>
      </Labelled>
      <Labelled label="Voice">
        <Select
          aria-label="Voice"
          disabled={off}
          options={VOICES}
          value={voice}
          onChange={(voicemail_voice) => change({ voicemail_voice })}
        />
      </Labelled>
      <div>
        <Button
          icon={<PlayIcon size={14} />}
          disabled={off || !!preview.playing}
          onClick={() => preview.play(voice, () => spokenUrl(voice, text.trim() || STANDARD))}
        >
          {preview.playing ? 'Playing…' : 'Listen'}
        </Button>
      </div>
      <ErrorLine>{preview.failed && 'Couldn’t play the greeting. Try again.'}</ErrorLine>
    </Sheet>
  )
}
