/*
 * Draws the choice of form templates: a search field and category buttons beside a grid of cards.
 * It keeps no state of its own: category, query and busy id come in as props and clicks go out
 * through callbacks, so the view changes only once the parent passes new values down. On each
 * render the templates go through filterTemplates for the cards and through countByCategory for
 * the numbers on the buttons. The busy id and the use callback travel together to the blank card
 * and the template cards, so one form in the making disables the create buttons of them all.
 */
import { BLANK_TEMPLATE_ID, TEMPLATE_CATEGORIES, type TemplateSummary } from '#shared/forms/formTemplates.ts'

import './templateGallery.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { EyeIcon, PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SearchField } from '#ui/SearchField.tsx'

import { FormPicture } from './FormPicture.tsx'
import { countByCategory, filterTemplates, type CategoryFilter } from './templateFilters.ts'
import { TEMPLATES_COPY as COPY } from './templatesCopy.ts'

/**
 * "All" is no category of the shared list, so it is put in front here. The const assertion keeps
 * its key the literal 'all', which lets the keys index the counts and be handed to onCategory
 * without a cast.
 */
const CATEGORIES = [{ key: 'all', label: COPY.all } as const, ...TEMPLATE_CATEGORIES]

/**
 * What both kinds of card need to start a form. The busy id is either a template's id or
 * BLANK_TEMPLATE_ID, and null leaves the create buttons enabled.
 */
interface Making {
  /** While a form is being made, no other can be. */
  busyId: string | null
  onUse: (id: string) => void
}

export interface TemplateGalleryProps extends Making {
  templates: TemplateSummary[]
  practiceName: string
  category: CategoryFilter
  query: string
  onCategory: (key: CategoryFilter) => void
  onQuery: (text: string) => void
  onPreview: (template: TemplateSummary) => void
  canCreate: boolean
}

export function TemplateGallery(props: TemplateGalleryProps) {
  const { templates, practiceName, category, query, onCategory, onQuery, onPreview, canCreate, ...making } = props
  // The counts follow the search but not the chosen category, so each button tells how many cards
  // a click on it would show.
  const counts = countByCategory(templates, query)
  const shown = filterTemplates(templates, { category, query })
  // Trimmed for the "no match" text and for telling whether a search is on: three spaces count as
  // no search, so the blank card stays. The filters get the query as typed.
  const searched = query.trim()

  return (
    <div className="kivo-template-gallery">
      <aside className="kivo-template-gallery__side" aria-label={COPY.categories}>
        <SearchField label={COPY.search} value={query} onChange={onQuery} />
        <div className="kivo-template-gallery__categories">
          {CATEGORIES.map(({ key, label }) => (
            <button
              key={key}
              type="button"
              className="kivo-template-gallery__category"
              aria-current={key === category ? 'true' : undefined}
              onClick={() => onCategory(key)}
            >
              <span>{label}</span> <span className="kivo-template-gallery__count">{counts[key]}</span>
            </button>
          ))}
        </div>
      </aside>

      <div className="kivo-template-gallery__main">
        <ul className="kivo-template-gallery__grid" aria-label={COPY.title}>
          {canCreate && !searched && <BlankCard {...making} />}
          {shown.map((template) => (
            <TemplateCard
              key={template.id}
              template={template}
              practiceName={practiceName}
              onPreview={() => onPreview(template)}
              canCreate={canCreate}
              {...making}
            />
          ))}
        </ul>
        {shown.length === 0 && (
          <p className="kivo-template-gallery__none" role="status">
            {searched ? COPY.noMatch(searched) : COPY.none}
          </p>
        )}
      </div>
    </div>
  )
}

/**
 * The whole card is one button. It is disabled while any form is being made, but says "creating"
 * only when the blank one is.
 */
function BlankCard({ busyId, onUse }: Making) {
  return (
    <li>
      <button
        type="button"
        className="kivo-template-gallery__card kivo-template-gallery__card--blank"
        disabled={busyId !== null}
        onClick={() => onUse(BLANK_TEMPLATE_ID)}
      >
        <span className="kivo-template-gallery__picture">
          <PlusIcon size={24} />
        </span>
        <span className="kivo-template-gallery__name">{busyId === BLANK_TEMPLATE_ID ? COPY.creating : COPY.blank}</span>
        <span className="kivo-text-quiet kivo-template-gallery__text">{COPY.blankText}</span>
      </button>
    </li>
  )
}

interface CardProps extends Making {
  template: TemplateSummary
  practiceName: string
  onPreview: () => void
  canCreate: boolean
}

/**
 * While this template's form is being made, the button drops its aria-label so that its visible
 * text becomes its name to a screen reader. Otherwise the label adds the template's name, which
 * tells apart buttons that all read the same. Preview stays usable meanwhile, and without
 * canCreate it is the only action.
 */
function TemplateCard({ template, practiceName, onPreview, canCreate, busyId, onUse }: CardProps) {
  const { id, name, description } = template
  return (
    <li className="kivo-template-gallery__card">
      <span className="kivo-template-gallery__picture">
        <FormPicture templateId={id} practiceName={practiceName} />
      </span>
      <h2 className="kivo-template-gallery__name">{name}</h2>
      {description && <p className="kivo-text-quiet kivo-template-gallery__text">{description}</p>}
      <div className="kivo-template-gallery__actions">
        {canCreate && (
          <ActionButton
            aria-label={busyId === id ? undefined : `${COPY.use} ${name}`}
            disabled={busyId !== null}
            onClick={() => onUse(id)}
          >
            {busyId === id ? COPY.creating : COPY.use}
          </ActionButton>
        )}
        <LinkButton label={`${COPY.preview} ${name}`} icon={<EyeIcon size={16} />} onClick={onPreview}>
          {COPY.preview}
        </LinkButton>
      </div>
    </li>
  )
}
