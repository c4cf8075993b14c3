/*
 * Edits the name, role and personality the chat presents, with ways on to its knowledge and to the
 * choice of practice type. The config stores the personality as plain text with no mark of the
 * preset it came from, so Personality finds the preset again by comparing texts. Whether the user
 * is writing their own text is local state beside that.
 */
import './persona.css'
import { useId, useState } from 'react'

import { LinkButton } from '#ui/LinkButton.tsx'

import { AvatarRow, type AvatarRowProps } from './AvatarRow.tsx'
import { FieldError, TextField } from './ChatFields.tsx'
import { DEFAULT_BOT_ROLE, PERSONALITY_LABELS, PERSONALITY_TEMPLATES } from './chatPresets.ts'
import { useChatSetup } from './chatSetup.ts'

interface PersonaProps {
  /**
   * Passed straight to AvatarRow. The upload in it belongs to the parent, which also feeds the
   * preview from it.
   */
  avatar: AvatarRowProps
  onChangeType: () => void
  onOpenKnowledge: () => void
}

/** Who the chat says it is. */
export function Persona({ avatar, onChangeType, onOpenKnowledge }: PersonaProps) {
  const { config, save, readOnly } = useChatSetup()
  return (
    <>
      <AvatarRow {...avatar} />
      <TextField
        field="bot_name"
        label="Name"
        maxLength={30}
        placeholder="Your practice’s name"
        value={config.bot_name}
        onSave={(bot_name) => save({ bot_name })}
      />
      <TextField
        field="bot_role"
        label="Role"
        maxLength={50}
        placeholder={DEFAULT_BOT_ROLE}
        value={config.bot_role}
        onSave={(bot_role) => save({ bot_role })}
      />
      <Personality />
      <div className="kivo-text-quiet kivo-persona__knowledge">
        <span>
          <strong>What Kivo knows</strong>
          <br />
          Same as your AI receptionist
        </span>
        <LinkButton label={`${readOnly ? 'View' : 'Edit'} what Kivo knows`} onClick={onOpenKnowledge}>
          {readOnly ? 'View' : 'Edit'}
        </LinkButton>
      </div>
      <LinkButton disabled={readOnly} onClick={onChangeType}>
        Change practice type
      </LinkButton>
    </>
  )
}

function Personality() {
  const { config, save, readOnly } = useChatSetup()
  const group = useId()
  const stored = config.bot_personality ?? ''
  // Only an exact match counts: a preset's text with one word changed gives undefined and is
  // treated as the practice's own. Rewording a template has the same effect on chats that stored
  // the earlier text.
  const template = PERSONALITY_LABELS.find(({ value }) => PERSONALITY_TEMPLATES[value] === stored)?.value
  // Read on the first render only. It must be state, because after "Your own" is chosen the stored
  // text can still equal a preset. Nothing stored doesn't count as own text.
  const [isOwn, setOwn] = useState(stored !== '' && !template)
  // The radios share the group id as their name, which makes the browser treat them as one set;
  // the same id ties the heading to the radiogroup.
  const chip = (label: string, checked: boolean, choose: () => void) => (
    <label key={label} className="kivo-persona__chip">
      <input type="radio" name={group} checked={checked} disabled={readOnly} onChange={choose} />
      {label}
    </label>
  )

  return (
    <div className="kivo-persona__personality">
      <span id={group}>Personality</span>
      <div className="kivo-persona__chips" role="radiogroup" aria-labelledby={group}>
        {PERSONALITY_LABELS.map(({ value, label }) =>
          chip(label, !isOwn && value === template, () => {
            // Leaves the own-text view at once, while the chip is checked only when the config
            // holds the preset's text. "Your own" saves nothing: its field opens empty over a
            // stored preset, which stays in force until the field saves.
            setOwn(false)
            void save({ bot_personality: PERSONALITY_TEMPLATES[value] })
          }),
        )}
        {chip('Your own', isOwn, () => setOwn(true))}
      </div>
      {isOwn ? (
        <TextField
          field="bot_personality"
          label="Your own personality"
          multiline
          maxLength={500}
          placeholder="How the chat talks, in a sentence or two"
          value={template ? '' : stored}
          onSave={(bot_personality) => save({ bot_personality })}
        />
      ) : (
        <FieldError keys={['bot_personality']} />
      )}
    </div>
  )
}
