import './faxDetail.css'
import { Input } from 'antd'
import { useState } from 'react'

import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

/** Names a sender whom the practice doesn't know yet. */
export function WhoSent({ onSave }: { onSave: (name: string) => void }) {
  const [name, setName] = useState('')
  const save = () => onSave(name.trim())
  return (
    <>
      <Input
        className="kivo-fax-detail__field"
        aria-label={FAX_COPY.whoSent}
        placeholder={FAX_COPY.whoSentPlaceholder}
        maxLength={120}
        value={name}
        onChange={({ target }) => setName(target.value)}
        onPressEnter={(event) => {
          // The key would otherwise go on to submit the dialog that it opens.
          event.preventDefault()
          save()
        }}
      />
      <LinkButton onClick={save}>{FAX_COPY.saveAsFaxContact}</LinkButton>
    </>
  )
}
