/*
 * Draws the controls for screening: the main switch, the way of screening, the AI's categories and
 * a preview of what callers hear. It keeps no copy of the settings. Each control builds a complete
 * new configuration from the current one and passes it to `onChange`, and the result comes back
 * through `state`. Without `admin` the settings stay readable, but their controls are disabled and
 * the ways to add a category or change the practice name are left out.
 */
import { Button, Select, Switch } from 'antd'

import './screening.css'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { ControlRow, MasterSwitch } from '#renderer/lineDialogs/FormParts.tsx'
import { CHOICE_SHORT, choiceOf, SCREEN_STEP, type ScreeningChoice } from '#renderer/lines/routing/screeningStep.ts'
import { spokenUrl } from '#renderer/lines/spokenUrl.ts'
import { AI_VOICES } from '#renderer/receptionist/voices.ts'
import type { ScreeningConfig, ScreeningState } from '#shared/calls/callScreening.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { InfoIcon, PencilIcon, PlayIcon, PlusIcon, SpeakerIcon } from '#ui/icons/icons.ts'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { usePreview } from '#ui/usePreview.ts'

import {
  ACTION_OPTIONS,
  categoriesLeft,
  limitLine,
  quoteParts,
  shownCategory,
  THEN_LINES,
  withAction,
  withChoice,
  withoutCategory,
} from './screeningRules.ts'

/**
 * The order here is the order of the cards. Each value also looks up its label in `CHOICE_SHORT`.
 */
const CHOICES: [ScreeningChoice, string][] = [
  ['press_1', 'Stops robocalls. Every person gets through.'],
  ['say_name', 'You hear their name before you say hello.'],
  ['ai', 'Sorts callers by why they’re calling. Never misses a new client.'],
]

/**
 * Shares a dropdown with the real actions, so it must differ from all of them. It is caught in the
 * dropdown's `onChange` and never stored as an action.
 */
const REMOVE = '__remove'
/**
 * Only for categories the practice added. Built-in ones get `ACTION_OPTIONS`, which has no way to
 * remove them.
 */
const OWN_OPTIONS = [...ACTION_OPTIONS, { value: REMOVE, label: 'Remove category' } as const]

interface ScreeningSettingsProps {
  state: ScreeningState
  admin: boolean
  /**
   * Takes the whole configuration, not just the changed fields, so a caller must spread the
   * current one first.
   */
  onChange: (config: ScreeningConfig) => void
  onAdd: () => void
  onLeave: () => void
}

export function ScreeningSettings({ state, admin, onChange, onAdd, onLeave }: ScreeningSettingsProps) {
  const { config, modes } = state
  // Without `modes` there is no choice to show, so the AI settings appear whatever mode `config`
  // holds. The stored mode isn't changed by this.
  const choice = modes ? choiceOf(config) : 'ai'
  // Fills the fields up to a whole configuration: `change({ enabled: true })` sends the current
  // mode, categories and whisper along with it.
  const change = (fields: Partial<ScreeningConfig>) => onChange({ ...config, ...fields })
  const intro = modes
    ? 'Unknown numbers hear a short prompt before anyone’s phone rings.'
    : 'New numbers answer one question before anyone’s phone rings.'

  return (
    <>
      <MasterSwitch
        title={SCREEN_STEP.title}
        note={`${intro} Contacts and past callers ring straight through.`}
        checked={config.enabled}
        disabled={!admin}
        onChange={(enabled) => change({ enabled })}
      />
      {modes && (
        <Labelled label="How to screen">
          <RadioCardGroup
            aria-label="How to screen"
            options={CHOICES.map(([value, description]) => ({
              value,
              label: CHOICE_SHORT[value],
              description,
              disabled: !admin,
            }))}
            value={choice}
            onChange={(next) => onChange(withChoice(config, next))}
          />
        </Labelled>
      )}
      {choice === 'ai' && <AiSettings config={config} admin={admin} onChange={onChange} onAdd={onAdd} />}
      <WhatCallersHear state={state} choice={choice} admin={admin} onLeave={onLeave} />
    </>
  )
}

/**
 * The part that applies only when the AI screens. It works on the same whole configuration as its
 * parent, so its edits leave the fields for the other ways of screening as they were. The button
 * for adding goes away once no places are left, while the line about the limit stays to say why.
 */
function AiSettings({
  config,
  admin,
  onChange,
  onAdd,
}: Omit<ScreeningSettingsProps, 'state' | 'onLeave'> & { config: ScreeningConfig }) {
  return (
    <>
      <Hint icon={<InfoIcon size={14} />}>Callers in crisis are never screened out. Crisis calls settings apply.</Hint>
      <Labelled label="Who gets through">
        <Hint>The AI sorts each caller into one of these.</Hint>
        <ul className="kivo-screening__categories">
          {config.categories.map((category) => {
            // Only the shown words come from here. Changes go by `category.id`, so they still
            // reach the right entry when the words on screen differ from the stored ones.
            const { name, description } = shownCategory(category)
            return (
              <li key={category.id}>
                <ControlRow title={name} note={description}>
                  <Select
                    className="kivo-screening__action"
                    size="small"
                    aria-label={`What happens to ${name}`}
                    disabled={!admin}
                    popupMatchSelectWidth={false}
                    options={category.builtin ? ACTION_OPTIONS : OWN_OPTIONS}
                    value={category.action as (typeof OWN_OPTIONS)[number]['value']}
                    onChange={(next) =>
                      onChange(
                        next === REMOVE ? withoutCategory(config, category.id) : withAction(config, category.id, next),
                      )
                    }
                  />
                </ControlRow>
              </li>
            )
          })}
        </ul>
        <div className="kivo-screening__add">
          {admin && categoriesLeft(config) > 0 && (
            <Button icon={<PlusIcon size={14} />} onClick={onAdd}>
              Add a category
            </Button>
          )}
          <Hint>{limitLine(config)}</Hint>
        </div>
      </Labelled>
      <Labelled label="When it can’t tell">
        <RadioCardGroup
          aria-label="When it can’t tell"
          options={[
            {
              value: 'ring',
              label: 'Let through',
              description: 'Ring as usual. No new client gets missed.',
              disabled: !admin,
            },
            { value: 'voicemail', label: 'Voicemail', description: 'They can leave a message.', disabled: !admin },
          ]}
          value={config.unclear_action}
          onChange={(unclear_action) => onChange({ ...config, unclear_action })}
        />
      </Labelled>
      <ControlRow title="Whisper to whoever answers" note="Only they hear it, just before the call connects.">
        <Switch
          aria-label="Whisper to whoever answers"
          checked={config.whisper}
          disabled={!admin}
          onChange={(whisper) => onChange({ ...config, whisper })}
        />
      </ControlRow>
      <Hint icon={<SpeakerIcon size={14} />}>For example: “New client calling”</Hint>
    </>
  )
}

interface WhatCallersHearProps {
  state: ScreeningState
  choice: ScreeningChoice
  admin: boolean
  onLeave: () => void
}

/**
 * Previews the chosen way of screening. The sentence on screen and the one that is played are
 * joined from the same three parts, so they can't drift apart. The greeting is split so that the
 * practice name alone can be a button for admins, while others see it as plain text.
 */
function WhatCallersHear({ state, choice, admin, onLeave }: WhatCallersHearProps) {
  // One sample at a time: the button is disabled while it plays, and a failure shows a line that
  // invites another try.
  const sample = usePreview()
  // Follows `choice`, so picking another card changes the sentence and the sample at once, before
  // anything is saved.
  const { before, name, after } = quoteParts(state.greeting, choice)
  // The sheet is closed before the page changes, so that it isn't left open over the settings
  // page.
  function openBrand() {
    onLeave()
    navigateTo('/settings?tab=brand')
  }
  return (
    <Labelled label="What callers hear">
      <div>
        <Button
          icon={<PlayIcon size={14} />}
          disabled={!!sample.playing}
          onClick={() => sample.play('sample', () => spokenUrl(AI_VOICES[0].telnyx, `${before}${name}${after}`))}
        >
          {sample.playing ? 'Playing…' : 'Play a sample'}
        </Button>
      </div>
      <ErrorLine>{sample.failed && 'Couldn’t play the sample. Try again.'}</ErrorLine>
      <p>
        “{before}
        {admin ? (
          <ActionButton look="quiet" title="Change the practice name in Settings › Brand" onClick={openBrand}>
            {name}
          </ActionButton>
        ) : (
          name
        )}
        {after}”
      </p>
      {admin && <Hint icon={<PencilIcon size={14} />}>Click the practice name to change it</Hint>}
      <dl className="kivo-screening__then">
        {THEN_LINES[choice].map(([label, words]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{words}</dd>
          </div>
        ))}
      </dl>
      {choice === 'ai' && <Hint>It never asks about health details.</Hint>}
    </Labelled>
  )
}
