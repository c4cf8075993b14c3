import { MailStackIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { Tinted } from '#ui/states/Tinted.tsx'

interface NotOpenedProps {
  title: string
  heading: string
  text: string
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
          {onRetry && <Tinted label="Try again" onClick={onRetry} />}{' '}
          <Tinted label="Back to Newsletters" onClick={onBack} />
        </>
      }
    />
  </Page>
)

export const Opening = ({ title }: Pick<NotOpenedProps, 'title'>) => (
  <Page header={<Toolbar title={title} />}>
    <p role="status">Opening…</p>
  </Page>
)
