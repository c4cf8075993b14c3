/*
 * Lets a person set up the AI receptionist of a line during onboarding. The stored record is
 * turned into a simpler choice by choiceOf, and useCardForm holds the edits to it. On saving,
 * assistantConfig combines that choice and the practice information from the parent with the
 * newest record, and the result is sent to the line. The card opens in stages: first a practice
 * type, then the switch, then greeting, voice and language while the switch is on.
 */
import { Input, Select, Switch } from 'antd'

import { ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import { AI_LANGUAGES, PRACTICE_PRESETS } from '#renderer/receptionist/practicePresets.ts'
import { aiSilence, type AiAssistantConfig } from '#shared/practice/receptionist.ts'
import { textOf } from '#shared/values/read.ts'
import { FieldPair, Labelled } from '#ui/Field.tsx'

import { CardSave } from './CardSave.tsx'
import { assistantConfig, type AssistantChoice, type EditedInfo, type InfoIn } from './practiceInfo.ts'
import type { CardProps } from './StoredForm.tsx'
import { useCardForm } from './useCardForm.ts'

/**
 * These values are the two that choiceOf can return for the voice.
 */
const VOICES = [
  { value: 'eve', label: 'Eve (Warm)' },
  { value: 'adam', label: 'Adam (Calm)' },
]
const ENABLE = 'Enable AI Receptionist'

/**
 * Reads a stored record into values that the fields can show. For example, a record with the voice
 * 'male' and no language gives 'adam' and 'en', while an unknown voice gives 'eve'.
 */
const choiceOf = (stored: AiAssistantConfig): AssistantChoice => ({
  // A record without the field answers calls.
  enabled: stored.enabled ?? aiSilence(stored) === null,
  greeting: textOf(stored.greeting),
  // Older records name a gender.
  voice: stored.voice === 'adam' || stored.voice === 'male' ? 'adam' : 'eve',
  language: textOf(stored.language) || 'en',
  practiceType: textOf(stored.practice_type),
})

export interface AiReceptionistCardProps extends CardProps<AiAssistantConfig> {
  /**
   * infoIn works out the practice information against a newer record, while edited tells which of
   * its fields were changed in this step.
   */
  practice: { infoIn: InfoIn; edited: EditedInfo; practiceName: string }
}

/**
 * Pressing a practice type also takes over its preset greeting and turns the receptionist on, so a
 * greeting typed before that is replaced. Saving is built from the newest record, not from the one
 * shown, which is why both the choice and the practice information are worked out again inside
 * write.
 */
export function AiReceptionistCard({ lineId, from, practice, onSaved }: AiReceptionistCardProps) {
  const stored = from.data
  const { form: choice, change, inNewest } = useCardForm(stored, choiceOf)
  // A receptionist that was set up in another way needs no type.
  const isReady = !!choice.practiceType || !!stored.system_prompt

  return (
    <>
      <Labelled label="Practice Type">
        <div className="kivo-configure-line-step__types">
          {PRACTICE_PRESETS.map((preset) => (
            <button
              key={preset.key}
              type="button"
              className="kivo-configure-line-step__type"
              aria-pressed={preset.key === choice.practiceType}
              onClick={() => change({ practiceType: preset.key, greeting: preset.defaults.greeting, enabled: true })}
            >
              <preset.Icon size={20} />
              <span>
                <strong>{preset.label}</strong>
                <br />
                {preset.subtitle}
              </span>
            </button>
          ))}
        </div>
      </Labelled>
      {isReady && (
        <ControlRow title={ENABLE} note='Handles calls when routing is set to "AI"'>
          <Switch aria-label={ENABLE} checked={choice.enabled} onChange={(enabled) => change({ enabled })} />
        </ControlRow>
      )}
      {isReady && choice.enabled && (
        <>
          <Labelled label="Greeting message">
            <Input.TextArea
              aria-label="Greeting message"
              rows={2}
              maxLength={500}
              value={choice.greeting}
              onChange={({ target }) => change({ greeting: target.value })}
            />
          </Labelled>
          <FieldPair>
            <Labelled label="Voice">
              <Select
                aria-label="Voice"
                options={VOICES}
                value={choice.voice}
                onChange={(voice) => change({ voice })}
              />
            </Labelled>
            <Labelled label="Language">
              <Select
                aria-label="Language"
                options={AI_LANGUAGES}
                value={choice.language}
                onChange={(language) => change({ language })}
              />
            </Labelled>
          </FieldPair>
        </>
      )}
      <CardSave
        label={isReady ? 'Save AI Settings' : 'Select a practice type first'}
        disabled={!isReady}
        savedText="AI Receptionist configured"
        failure="Failed to save AI settings"
        write={() =>
          from.save(
            (newest) => assistantConfig(newest, inNewest(newest), { ...practice, info: practice.infoIn(newest) }),
            (config) => window.kivo.lines.updateAiAssistant(lineId, config),
          )
        }
        onSaved={onSaved}
      />
    </>
  )
}
