/*
 * Shows the newsletters of the practice in groups, with the banners that belong above them. One
 * loaded list feeds everything: it is narrowed to its enabled form, then goes to the notices and
 * to the rows. Without it the body is a skeleton or an error, and without newsletters it is the
 * first-run screen. A cancel runs from a row through a dialog and ends by reloading that same
 * list, which moves the row out of its group. Grouping, order and wording come from
 * newsletterRows.ts.
 */
import { useAction } from '#renderer/data/saving/useAction.ts'

import './newslettersTab.css'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import { draftPath, LISTS_PATH, newNewsletterPath } from '#renderer/newsletters/addresses.ts'
import { useNewslettersList } from '#renderer/newsletters/useNewsletters.ts'
import type { NewsletterList, NewsletterSummary } from '#shared/newsletters/newsletters.ts'
import { dots, formatCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { MailStackIcon, PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Table, TableName } from '#ui/page/Table.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useToast } from '#ui/useToast.ts'

import { FirstRun } from './FirstRun.tsx'
import {
  formatInZone,
  groupNewsletters,
  LISTS_EMPTY_TEXT,
  listsText,
  NOT_SENT_YET,
  noticeFor,
  statusText,
} from './newsletterRows.ts'

interface NewslettersTabProps extends Pick<ShellProps, 'onNavigate'> {
  /** The newsletter that was just scheduled. */
  scheduled: string | undefined
}

export function NewslettersTab({ scheduled, onNavigate }: NewslettersTabProps) {
  const list = useNewslettersList()
  const mailingLists = useMailingLists()
  // Null stands for an answer that isn't there as well as for one that isn't enabled. Past this
  // line, data has its newsletters, time zone and availability without another check.
  const data = list.data?.enabled ? list.data : null
  // Canceled newsletters count here too. A practice with nothing but canceled ones therefore gets
  // the button and the plain empty state of NewsletterRows, not the first-run screen.
  const hasRows = !!data?.newsletters.length

  function body() {
    if (!data) {
      // Reached only without data. If a list is already there, a failed refresh leaves its rows
      // standing and shows the stale line above them instead.
      if (list.failed) return <LoadError what="newsletters" onRetry={list.reload} />
      return (
        <div className="kivo-card">
          <SkeletonList rows={3} label="Loading newsletters" />
        </div>
      )
    }
    // The id is undefined when somebody starts blank.
    if (!hasRows) return <FirstRun onStart={(designId) => onNavigate(newNewsletterPath([], designId))} />
    return <NewsletterRows data={data} reload={list.reload} onNavigate={onNavigate} />
  }

  return (
    <Page
      header={
        <Toolbar
          title="Newsletters"
          subtitle="News and offers for the people on your lists. Always a regular email."
          actions={
            hasRows && (
              <ActionButton look="filled" onClick={() => onNavigate(newNewsletterPath())}>
                <PlusIcon size={16} />
                New newsletter
              </ActionButton>
            )
          }
        />
      }
    >
      {data && <Notices data={data} scheduled={scheduled} onNavigate={onNavigate} />}
      {data && mailingLists.lists?.length === 0 && (
        <Banner tone="neutral" action="Open Lists" onAction={() => onNavigate(LISTS_PATH)}>
          {LISTS_EMPTY_TEXT}
        </Banner>
      )}
      {data && list.stale && (
        <ErrorLine>
          The newsletters didn’t refresh. <LinkButton onClick={() => void list.reload()}>Try again</LinkButton>
        </ErrorLine>
      )}
      {body()}
    </Page>
  )
}

/**
 * The member of the union that carries newsletters, so the parts below can't be given a list that
 * isn't enabled.
 */
type Enabled = Extract<NewsletterList, { enabled: true }>

function Notices({ data, scheduled, onNavigate }: NewslettersTabProps & { data: Enabled }) {
  // The id alone isn't enough. The address may still name a newsletter that has been canceled or
  // sent since, and the status check then keeps the banner away.
  const just = data.newsletters.find(({ id, status }) => id === scheduled && status === 'scheduled')
  // Null when the newsletter has no readable send time; the title then says "Scheduled for later".
  const goesOut = just && formatInZone(just.send_at, data.timeZone)
  const notice = noticeFor(data)
  return (
    <>
      {just && (
        <Banner tone="info" title={goesOut ? `Scheduled for ${goesOut}` : 'Scheduled for later'}>
          “{just.name}” goes to {listsText(just.list_count)}. You can cancel it until then.
        </Banner>
      )}
      <Banner tone="neutral">{NOT_SENT_YET}</Banner>
      {notice && (
        <Banner
          tone={notice.tone}
          title={notice.title}
          action={notice.action?.label}
          onAction={() => notice.action && onNavigate(notice.action.path)}
        >
          {notice.text}
        </Banner>
      )}
    </>
  )
}

interface NewsletterRowsProps extends Pick<ShellProps, 'onNavigate'> {
  data: Enabled
  reload: () => Promise<void>
}

/**
 * Draws one table for each group and owns the cancel action that all rows share. It keeps no copy
 * of the rows, so a canceled newsletter leaves the screen when the reload brings a new list.
 */
function NewsletterRows({ data: { newsletters, timeZone }, reload, onNavigate }: NewsletterRowsProps) {
  const confirm = useConfirm()
  const toast = useToast()
  const groups = groupNewsletters(newsletters)
  const canceling = useAction(({ id, version }: NewsletterSummary) => window.kivo.newsletters.cancel(id, version), {
    // Busy is tracked by newsletter id, so canceling one row disables its own link and leaves the
    // others usable.
    keyOf: ({ id }) => id,
    codes: { NOT_SENT: 'You’re offline. Try again when you’re back online.' },
    onDone: () => toast.success('Newsletter canceled'),
  })

  function cancel(row: NewsletterSummary) {
    // Uses the practice's time zone, as the table does, so the question names the same time as the
    // row.
    const time = formatInZone(row.send_at, timeZone)
    void confirm({
      title: 'Cancel this newsletter?',
      text: time ? `It won’t go out on ${time}.` : 'It won’t go out.',
      confirmLabel: 'Cancel newsletter',
      cancelLabel: 'Keep it',
      danger: true,
      // The reload waits for the attempt to end; started together with it, it could read the list
      // from before the cancel. The dialog's run lasts until both are through.
      run: async () => {
        await canceling.attempt(row)
        await reload()
      },
    })
  }

  // An empty list went to the first-run screen already, so this is a list whose newsletters fit no
  // group, which means canceled ones.
  if (groups.length === 0) {
    return (
      <EmptyState
        icon={<MailStackIcon size={22} />}
        title="No newsletters"
        text="Canceled newsletters don’t show here."
      />
    )
  }
  // The field in "when" fills the third column and also decides the fourth: for sent_at it is
  // headed "Results" and holds the count sent, otherwise its heading is only spoken. The first
  // group mixes scheduled, sending and held rows, and of these only scheduled ones get a Cancel
  // link.
  return groups.map(({ title, time, when, rows }) => (
    <section key={title} aria-label={title}>
      <h2 className="kivo-text-heading">{title}</h2>
      <Table
        className="kivo-newsletters-tab"
        label={title}
        columns={['Newsletter', 'Lists', time, when === 'sent_at' ? 'Results' : { spoken: 'Actions' }]}
      >
        {rows.map((row) => (
          <tr key={row.id}>
            <td>
              {row.status === 'draft' ? (
                <TableName onClick={() => onNavigate(draftPath(row.id))}>{row.name || 'Untitled newsletter'}</TableName>
              ) : (
                <strong>{row.name || 'Untitled newsletter'}</strong>
              )}
              <small>
                {row.status === 'held' && <StatusTag tone="attention">Waiting</StatusTag>}
                {dots(statusText(row), row.subject)}
              </small>
            </td>
            <td>{listsText(row.list_count)}</td>
            <td>{formatInZone(row[when], timeZone) ?? '—'}</td>
            <td>
              {row.status === 'scheduled' && (
                <LinkButton
                  label={`Cancel ${row.name || 'newsletter'}`}
                  disabled={canceling.isBusy(row.id)}
                  onClick={() => cancel(row)}
                >
                  Cancel
                </LinkButton>
              )}
              {row.status === 'sent' && `${formatCount(row.results.sent)} sent`}
            </td>
          </tr>
        ))}
      </Table>
    </section>
  ))
}
