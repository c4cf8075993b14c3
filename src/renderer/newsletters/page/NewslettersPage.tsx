/*
 * Chooses the screen for an address and keeps the tab bar around it. The sub-path and the search
 * string become a view, and screen() turns that view into a component. No local state says which
 * screen is open, so a change of screen goes through onNavigate and comes back as a new address.
 * People who aren't admins stop before all this, and the newsletter views wait until their state
 * is loaded and enabled.
 */
import { useLocation } from 'react-router'

import './newslettersPage.css'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { newSubscriberTotal, useMailingLists } from '#renderer/messages/useMailingLists.ts'
import { LISTS_PATH, NEWSLETTERS_PATH, importPathFor, newslettersView } from '#renderer/newsletters/addresses.ts'
import { NewsletterEditor } from '#renderer/newsletters/editor/NewsletterEditor.tsx'
import { NewsletterImport } from '#renderer/newsletters/imports/NewsletterImport.tsx'
import { ListsPage } from '#renderer/newsletters/lists/ListsPage.tsx'
import { StartWithDesign } from '#renderer/newsletters/start/StartWithDesign.tsx'
import { useNewslettersEnabled } from '#renderer/newsletters/useNewsletters.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { MailStackIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { NEWSLETTERS_SOON } from './newsletterRows.ts'
import { NewslettersTab } from './NewslettersTab.tsx'

export function NewslettersPage(props: PageProps<'NewslettersPage'>) {
  const { admin, subPath, onNavigate } = props
  const { search } = useLocation()
  const state = useNewslettersEnabled(admin)
  const { lists } = useMailingLists(admin)
  const view = newslettersView(subPath, search)
  const icon = <MailStackIcon size={22} />

  // This return stands below the hooks, because React needs the same hooks in the same order on
  // each render, also if admin changes while the page is open.
  if (!admin) {
    return (
      <Page header={<Toolbar title="Newsletters" />}>
        <EmptyState
          icon={icon}
          title="Only owners and admins"
          text="Newsletters and lists can hint who is a client, so only owners and admins can see them."
        />
      </Page>
    )
  }

  function screen() {
    const { preselect, draft = '' } = view
    // Lists is settled before the newsletter state is looked at, so it opens while that state
    // loads, after it failed, and where newsletters aren't enabled. Until the state is known,
    // ListsPage is told false.
    if (view.tab === 'lists') {
      return <ListsPage subPath={view.listSub} newsletters={state.data?.enabled ?? false} onNavigate={onNavigate} />
    }
    // Failure counts only without data: once a state has been loaded, a failed reload doesn't take
    // the open screen away.
    if (!state.data) {
      return (
        <Page header={<Toolbar title="Newsletters" />}>
          {state.failed ? (
            <LoadError what="newsletters" onRetry={state.reload} />
          ) : (
            <div className="kivo-card">
              <SkeletonList rows={3} label="Loading newsletters" />
            </div>
          )}
        </Page>
      )
    }
    // Holds for each address of this tab, so a link straight to a draft or to the start screen
    // ends here too while newsletters aren't enabled.
    if (!state.data.enabled) {
      return (
        <Page header={<Toolbar title="Newsletters" />}>
          <EmptyState
            icon={icon}
            title={NEWSLETTERS_SOON}
            text="Until then, your lists and their subscribers are under Lists."
            action={<ActionButton onClick={() => onNavigate(LISTS_PATH)}>Open Lists</ActionButton>}
          />
        </Page>
      )
    }
    switch (view.view) {
      case 'new':
        return (
          <StartWithDesign
            preselect={preselect}
            design={view.design}
            onNavigate={onNavigate}
            onImport={() => onNavigate(importPathFor(preselect))}
          />
        )
      case 'import':
        return <NewsletterImport preselect={preselect} onNavigate={onNavigate} />
      case 'draft':
        // The key makes React mount a new editor when the address moves to another draft. Without
        // it, what the editor holds for the first draft would carry over to the second.
        return (
          <NewsletterEditor
            key={draft}
            newsletterId={draft}
            focusImages={view.focusImages ?? false}
            onNavigate={onNavigate}
          />
        )
      case undefined:
        return <NewslettersTab scheduled={view.scheduled} onNavigate={onNavigate} />
    }
  }

  return (
    <div className="kivo-newsletters-page">
      <div className="kivo-newsletters-page__tabs">
        <TabBar
          aria-label="Newsletters"
          items={[
            { value: 'newsletters', label: 'Newsletters' },
            { value: 'lists', label: 'Lists', count: newSubscriberTotal(lists ?? []) },
          ]}
          value={view.tab}
          onChange={(tab) => onNavigate(tab === 'lists' ? LISTS_PATH : NEWSLETTERS_PATH)}
        />
      </div>
      <div
        className="kivo-newsletters-page__panel"
        role="tabpanel"
        aria-label={view.tab === 'lists' ? 'Lists' : 'Newsletters'}
      >
        {screen()}
      </div>
    </div>
  )
}
