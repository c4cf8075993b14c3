import { ActionButton } from '#ui/ActionButton.tsx'
import { MailStackIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'

interface NotOpenedProps {
  title: string
  heading: string
  text: string
  /**
   * Left out where reading again is no answer, as for a newsletter whose imported design is
   * missing; the button then goes too.
   */
  onRetry?: () => void
  onBack: () => void
}

export const NotOpened = ({ title, heading, text, onRetry, onBack }: NotOpenedProps) => (
  <Page header={<Toolbar title={title} />}>
    <EmptyState
      icon={<MailStackIcon size={22} />}
      title={heading}
      text={text}
      action={
        <>
          {onRetry && <ActionButton onClick={onRetry}>Try again</ActionButton>}{' '}
          <ActionButton onClick={onBack}>Back to Newsletters</ActionButton>
        </>
      }
    />
  </Page>
)

/**
 * Keeps the same toolbar title as the page that follows, and announces the wait.
 */
export const Opening = ({ title }: Pick<NotOpenedProps, 'title'>) => (
  <Page header={<Toolbar title={title} />}>
    <p role="status">Opening…</p>
  </Page>
)
