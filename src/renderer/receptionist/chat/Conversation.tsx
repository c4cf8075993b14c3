/*
 * Edits the chat's opening words: the greeting, the notice before chatting and whether a name is
 * asked for. Each text field saves a patch with its own key alone, so the other text isn't sent
 * along.
 */
import { TextField, ToggleField } from './ChatFields.tsx'
import { useChatSetup } from './chatSetup.ts'

export function Conversation() {
  const { config, save } = useChatSetup()
  return (
    <>
      <TextField
        field="greeting"
        label="First message"
        multiline
        maxLength={300}
        value={config.greeting}
        onSave={(greeting) => save({ greeting })}
      />
      <TextField
        field="consent_text"
        label="Notice before chatting"
        multiline
        maxLength={1000}
        value={config.consent_text}
        onSave={(consent_text) => save({ consent_text })}
      />
      <ToggleField field="require_name" label="Ask for name" hint="Visitors give their name before chatting." />
    </>
  )
}
