/*
 * Shows where a form can be reached and offers the actions for sharing it. Sharing on a website
 * and unpublishing are left to the parent's callbacks; sending to a client opens the shared send
 * dialog with this form's id.
 */
import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import { hostOf } from '#renderer/formspec/edit/formSharing.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import { dots } from '#shared/values/words.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

interface WhereFieldsProps {
  form: FormRow
  onShareWebsite: () => void
  onUnpublish: () => void
}

/**
 * Names only the first website, even if there are several; WhereFields lists them all. With no
 * website and no hosted link nothing is left to join, and the fallback text shows.
 */
export const whereSummary = ({ allowed_origins: [origin], hosted_url }: FormRow): string =>
  dots(origin && hostOf(origin), hosted_url && 'link') || 'Not shared yet'

export function WhereFields({ form, onShareWebsite, onUnpublish }: WhereFieldsProps) {
  const { canSend, open } = useSendForms()
  return (
    <>
      {form.allowed_origins.length > 0 && (
        <ul className="kivo-form-settings__sites">
          {form.allowed_origins.map((origin) => (
            <li key={origin}>{hostOf(origin)}</li>
          ))}
        </ul>
      )}
      <LinkButton onClick={onShareWebsite}>Put it on your website</LinkButton>
      {canSend && (
        <LinkButton onClick={() => open({ what: { kind: 'form', id: form.form_id } })}>Send to a client</LinkButton>
      )}
      {form.is_enabled && (
        <LinkButton tone="urgent" onClick={onUnpublish}>
          Unpublish
        </LinkButton>
      )}
    </>
  )
}
