/*
 * Reads one newsletter and picks the editor that fits it: imported content goes to
 * ImportedNewsletterEditor, everything else to BlockNewsletterEditor. A random opening id is part
 * of the load's key and is also the editor's key, so reopening both reads again and mounts a new
 * editor. After a save the editor reports back, and the loaded data takes the new words and
 * version.
 */
import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { NEWSLETTERS_PATH } from '#renderer/newsletters/addresses.ts'
import { ImportedNewsletterEditor } from '#renderer/newsletters/imports/ImportedNewsletterEditor.tsx'

import { BlockNewsletterEditor } from './BlockNewsletterEditor.tsx'
import { NotOpened, Opening } from './NotOpened.tsx'

interface NewsletterEditorProps extends Pick<ShellProps, 'onNavigate'> {
  newsletterId: string
  /** Opens an imported design at its images. */
  focusImages: boolean
}

export function NewsletterEditor({ newsletterId, focusImages, onNavigate }: NewsletterEditorProps) {
  // Each opening reads anew: editing on from a cached version would overwrite a colleague's.
  const [opening, setOpening] = useState(() => crypto.randomUUID())
  const load = useLoad({
    key: ['newsletters', 'draft', newsletterId, opening],
    load: () => window.kivo.newsletters.get(newsletterId),
  })
  const reopen = () => setOpening(crypto.randomUUID())
  const leave = () => onNavigate(NEWSLETTERS_PATH)
  const { data } = load

  if (load.loading) return <Opening title="Newsletter" />
  // Covers no answer at all as well as a refused one; only the latter brings its own error text.
  if (!data?.ok) {
    return (
      <NotOpened
        title="Newsletter"
        heading="This newsletter didn’t open"
        text={data?.error ?? 'The newsletter didn’t open. Try again.'}
        onRetry={reopen}
        onBack={leave}
      />
    )
  }
  const { newsletter } = data
  const { importedContent: content } = newsletter
  const common = { onNavigate, onReopen: reopen }
  if (content) {
    // A save writes values and version together into the loaded data, so the draft passed down
    // carries the version that the next save builds on.
    return (
      <ImportedNewsletterEditor
        key={opening}
        {...common}
        draft={newsletter}
        content={content}
        focusImages={focusImages}
        onSaved={(values, version) =>
          load.set({ ok: true, newsletter: { ...newsletter, version, importedContent: { ...content, values } } })
        }
      />
    )
  }
  // Marked as imported but without content: the block editor would show the wrong thing, so this
  // stops here. No retry is offered.
  if (newsletter.imported) {
    return (
      <NotOpened
        title={newsletter.name || 'Newsletter'}
        heading="This design didn’t open"
        text="Its imported design is missing. Start a new newsletter from it again."
        onBack={leave}
      />
    )
  }
  return (
    <BlockNewsletterEditor
      key={opening}
      {...common}
      draft={newsletter}
      onSaved={(spec, version) => load.set({ ok: true, newsletter: { ...newsletter, spec, version } })}
    />
  )
}
