/*
 * Holds the state of the templates page and joins the gallery to the preview drawer. Both start a
 * form through the same `use`, which notes the requested id and runs the creation; on success the
 * drawer closes and the new form opens. Category and query live here, so they outlast a reload
 * that replaces the gallery. While the list isn't there, a skeleton or an error with a retry takes
 * the gallery's place.
 */
import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useCreateForm } from '#renderer/formspec/useCreateForm.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import type { TemplateSummary } from '#shared/forms/formTemplates.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { TemplateIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'

import type { CategoryFilter } from './templateFilters.ts'
import { TemplateGallery } from './TemplateGallery.tsx'
import { TemplatePreview } from './TemplatePreview.tsx'
import { TEMPLATES_COPY as COPY } from './templatesCopy.ts'

type TemplatesPageProps = Pick<PageProps<'TemplatesPage'>, 'session' | 'admin' | 'onNavigate'>

export function TemplatesPage({ session, admin, onNavigate }: TemplatesPageProps) {
  // `||` and not `??`, so that an empty display name also falls back to the practice's name.
  const practiceName = session.practice_display_name || session.practice_name
  const templates = useLoad({ key: ['formTemplates'], load: () => window.kivo.formsTemplates.list() })
  const [category, setCategory] = useState<CategoryFilter>('all')
  const [query, setQuery] = useState('')
  const [previewed, setPreviewed] = useState<TemplateSummary | null>(null)
  // Not cleared when a creation ends; it counts only while one is running, through busyId below.
  const [requestedId, setRequestedId] = useState<string | null>(null)

  // The id is encoded so that it stays one segment of the path: "f/1" becomes "f%2F1".
  const create = useCreateForm((formId) => {
    setPreviewed(null)
    onNavigate(`/forms/my-forms/${encodeURIComponent(formId)}`)
  })

  // Gallery and drawer both call this. The check comes before the id is stored, or a second
  // request would move the "creating" mark to a card whose form isn't being made.
  function use(templateId: string) {
    if (create.busy) return
    setRequestedId(templateId)
    create.run({ templateId, practiceName })
  }

  // Null as soon as the creation ends, by success or failure, which enables the buttons again. The
  // drawer's button shows as loading only if the previewed template is the one being made.
  const busyId = create.busy ? requestedId : null

  return (
    <Page header={<Toolbar title={COPY.title} subtitle={COPY.subtitle} />}>
      {create.error && (
        <Banner tone="urgent" onDismiss={create.clear}>
          {create.error}
        </Banner>
      )}
      {!admin && <Banner tone="neutral">{COPY.readOnly}</Banner>}
      {templates.data ? (
        <TemplateGallery
          templates={templates.data}
          practiceName={practiceName}
          category={category}
          query={query}
          onCategory={setCategory}
          onQuery={setQuery}
          onPreview={setPreviewed}
          onUse={use}
          canCreate={admin}
          busyId={busyId}
        />
      ) : templates.failed ? (
        <EmptyState
          icon={<TemplateIcon size={22} />}
          title={COPY.failed}
          text={COPY.failedText}
          action={<ActionButton onClick={() => void templates.reload()}>{COPY.again}</ActionButton>}
        />
      ) : (
        <SkeletonList rows={6} label={COPY.loading} />
      )}
      <TemplatePreview
        template={previewed}
        practiceName={practiceName}
        canCreate={admin}
        busy={busyId !== null && busyId === previewed?.id}
        onClose={() => setPreviewed(null)}
        onUse={use}
      />
    </Page>
  )
}
