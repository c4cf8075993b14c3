/*
 * Lets the user import a design and turns the one they use into a newsletter draft. The lists in
 * preselect go along both ways out: into the draft through useStartDraft, and back to the
 * new-newsletter page through Back.
 */
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { newNewsletterPath } from '#renderer/newsletters/addresses.ts'
import { useStartDraft } from '#renderer/newsletters/start/useStartDraft.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Page } from '#ui/page/Page.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'

import { ImportDesign } from './ImportDesign.tsx'

interface NewsletterImportProps extends Pick<ShellProps, 'onNavigate'> {
  /** The lists that the newsletter goes to. */
  preselect: readonly string[]
}

export function NewsletterImport({ preselect, onNavigate }: NewsletterImportProps) {
  // Set up here and run from onUsed: the last argument is '?focus=images' when addAlt is truthy,
  // else empty.
  const start = useStartDraft(preselect, onNavigate)
  return (
    <Page
      header={
        <Toolbar
          title="Import a design"
          subtitle="Use any AI to make a design. Kivo cleans it and keeps the required footer."
          actions={<ActionButton onClick={() => onNavigate(newNewsletterPath(preselect))}>Back</ActionButton>}
        />
      }
    >
      <ImportDesign
        onUsed={({ id, name }, addAlt) => start.attempt({ type: 'imported', id }, name, addAlt ? '?focus=images' : '')}
      />
    </Page>
  )
}
