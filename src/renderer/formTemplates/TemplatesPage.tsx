import { useState } from 'react'

import { useAction } from '#renderer/data/useAction.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import type { TemplateSummary } from '#shared/formTemplates.ts'
import { Banner } from '#ui/Banner.tsx'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'
import { TemplateIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { useMounted } from '#ui/useMounted.ts'

import { createErrorText } from './createErrorText.ts'
import type { CategoryFilter } from './templateFilters.ts'
import { TemplateGallery } from './TemplateGallery.tsx'
import { TemplatePreview } from './TemplatePreview.tsx'
import { TEMPLATES_COPY as COPY } from './templatesCopy.ts'

type TemplatesPageProps = Pick<PageProps<'TemplatesPage'>, 'session' | 'admin' | 'onNavigate'>

export function TemplatesPage({ session, admin, onNavigate }: TemplatesPageProps) {
  const practiceName = session.practice_display_name || session.practice_name
  const templates = useLoad({ key: ['formTemplates'], load: () => window.kivo.formsTemplates.list() })
  const [category, setCategory] = useState<CategoryFilter>('all')
  const [query, setQuery] = useState('')
  const [previewed, setPreviewed] = useState<TemplateSummary | null>(null)
  const [requestedId, setRequestedId] = useState<string | null>(null)

  const isMounted = useMounted()
  const create = useAction(
    (templateId: string) => {
      setRequestedId(templateId)
      const made = window.kivo.forms.create({ templateId, practiceName })
      // Made by halves, it would lie among the forms without its questions.
      finishBeforeLeaving(made.catch(() => {}))
      return made.catch((error: unknown) => {
        throw new Error(createErrorText(error), { cause: error })
      })
    },
    {
      inline: true,
      onDone: ({ form_id }) => {
        // Whoever has gone elsewhere meanwhile stays there.
        if (!isMounted()) return
        setPreviewed(null)
        onNavigate(`/forms/my-forms/${encodeURIComponent(form_id)}`)
      },
    },
  )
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
          category={category}
          query={query}
          onCategory={setCategory}
          onQuery={setQuery}
          onPreview={setPreviewed}
          onUse={create.run}
          canCreate={admin}
          busyId={busyId}
        />
      ) : templates.failed ? (
        <EmptyState
          icon={<TemplateIcon size={22} />}
          title={COPY.failed}
          text={COPY.failedText}
          action={
            <button type="button" className="kivo-btn-tinted" onClick={() => void templates.reload()}>
              {COPY.again}
            </button>
          }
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
        onUse={create.run}
      />
    </Page>
  )
}
