/*
 * Lists the outside companies that work for the practice's service, as a settings page with a way
 * back. One load feeds all of it: the version line, a card for each company, the changes and the
 * closing hint. That hint stands outside Loaded, so it also shows while the list is missing, with
 * fallbacks for the notice period and the contact. The wording of versions and fields comes from
 * dataWords.ts.
 */
import './subprocessors.css'
import { CardBody, SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { Subprocessor } from '#shared/account/legal.ts'
import { Hint } from '#ui/Hint.tsx'
import { ChevronLeftIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useNow } from '#ui/useNow.ts'

import { fieldText, isToConfirm, versionLine } from './dataWords.ts'

/**
 * Used until the list has loaded and for a list that names no period. A 0 in the list is kept,
 * since ?? replaces just null and undefined.
 */
const DEFAULT_NOTICE_DAYS = 30

/**
 * Pairs of field and label, in the order shown on each card. `as const` keeps the field names as
 * literals, so the compiler can check them against SubprocessorField.
 */
const SUBPROCESSOR_ROWS = [
  ['purpose', 'What it does'],
  ['data', 'Data it handles'],
  ['phi', 'Health information'],
  ['baa', 'BAA'],
  ['location', 'Where'],
] as const

export function SubprocessorsView({ onBack }: { onBack: () => void }) {
  const openLink = useOpenLink()
  const now = useNow().getTime()
  const list = useLoad({ key: ['account', 'subprocessors'], load: () => window.kivo.legal.subprocessors() })
  // `||` and not `??`, so that an empty contact gives way to the support address too.
  const contact = list.data?.contact || kivoConfig.supportEmail
  return (
    <>
      <LinkButton className="kivo-subprocessors__back" icon={<ChevronLeftIcon size={14} />} autoFocus onClick={onBack}>
        Data and BAA
      </LinkButton>
      <SectionLayout
        title="Subprocessors"
        sub="The companies that help Kivo run your practice’s service, and what each one handles."
      >
        <Loaded from={list} what="subprocessors">
          {(loaded) => (
            <>
              <Hint>{versionLine(loaded, now)}</Hint>
              {loaded.subprocessors.map((subprocessor) => (
                <SubprocessorCard key={subprocessor.id} subprocessor={subprocessor} />
              ))}
              {!!loaded.changes?.length && (
                <SettingsSection title={`What changed in version ${loaded.version}`}>
                  <CardBody>
                    <ul className="kivo-subprocessors__changes">
                      {loaded.changes.map((change) => (
                        <li key={change}>{change}</li>
                      ))}
                    </ul>
                  </CardBody>
                </SettingsSection>
              )}
            </>
          )}
        </Loaded>
        <Hint>
          <span>
            Owners and admins get an email at least {list.data?.notice_days ?? DEFAULT_NOTICE_DAYS} days before we add a
            company that handles health information. Questions?{' '}
            <LinkButton onClick={() => openLink(`mailto:${contact}`)}>{contact}</LinkButton>
          </span>
        </Hint>
      </SectionLayout>
    </>
  )
}

/**
 * A row stays even when its field has no text: fieldText gives null, which renders as nothing. A
 * BAA field that says just “To confirm.” and is listed in to_confirm therefore shows the label and
 * the tag alone.
 */
const SubprocessorCard = ({ subprocessor }: { subprocessor: Subprocessor }) => (
  <SettingsSection title={subprocessor.name} description={fieldText(subprocessor, 'entity')}>
    <CardBody>
      {SUBPROCESSOR_ROWS.map(([field, label]) => (
        <dl key={field} className="kivo-subprocessors__fact">
          <dt>{label}</dt>
          <dd>
            {fieldText(subprocessor, field)}{' '}
            {isToConfirm(subprocessor, field) && <StatusTag tone="attention">To confirm</StatusTag>}
          </dd>
        </dl>
      ))}
    </CardBody>
  </SettingsSection>
)
