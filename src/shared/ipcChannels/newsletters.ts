/*
 * Declares the channels for newsletters, their templates, imported HTML designs and mailing lists.
 * A newsletter is made with `createDraft`, read with `get`, and then saved either as blocks
 * through `newsletters.save` or as field values of an imported design through
 * `saveNewsletterValues`; both answer `NewsletterSaved`. Changes to an existing newsletter or
 * template carry the `version` the caller holds, so keep it with the id. Mailing lists are changed
 * by id alone.
 */
import type { EmailBlockSpec } from '#shared/email/email.ts'
import type { EmailPreviewRequest } from '#shared/email/emailTemplates.ts'
import type {
  ListChanged,
  ListExported,
  ListFields,
  ListSaved,
  MailingListsAnswer,
  MembersPage,
  MembersQuery,
} from '#shared/email/mailingLists.ts'
import type {
  ImageReplaced,
  ImportCheck,
  ImportOpened,
  ImportSaved,
  PickedFile,
} from '#shared/newsletters/designImports.ts'
import type {
  DesignsAnswer,
  DraftInput,
  NewsletterCanceled,
  NewsletterCreated,
  NewsletterList,
  NewsletterOpened,
  NewsletterPreview,
  NewsletterRefusal,
  NewsletterSaved,
  NewsletterState,
  NoteId,
  NotesAnswer,
  TemplatesAnswer,
  TemplateSaved,
  TemplateSource,
  WordSet,
} from '#shared/newsletters/newsletters.ts'

import { asGiven, call } from './define.ts'

/**
 * `designs` sends `{}` rather than a `wordSet` key holding undefined. `saveTemplate` makes a new
 * template and so takes no version, unlike replacing, renaming and deleting. `Extract` picks the
 * successful member of `NotesAnswer`, so a successful `markNoteSeen` has the same shape as `notes`
 * and can take the place of the caller's copy, while its failure is narrowed to an error text.
 */
export const newsletters = {
  list: call('NEWSLETTERS_LIST').gives<NewsletterList>(),
  designs: call('NEWSLETTERS_DESIGNS', (wordSet?: WordSet) => (wordSet ? { wordSet } : {})).gives<DesignsAnswer>(),
  cancel: call('NEWSLETTERS_CANCEL', (newsletterId: string, version: number) => ({
    newsletterId,
    version,
  })).gives<NewsletterCanceled>(),
  templates: call('NEWSLETTERS_TEMPLATES').gives<TemplatesAnswer>(),
  saveTemplate: call(
    'NEWSLETTERS_TEMPLATE_SAVE',
    asGiven<{ name: string; from: TemplateSource }>,
  ).gives<TemplateSaved>(),
  replaceTemplate: call(
    'NEWSLETTERS_TEMPLATE_REPLACE',
    (templateId: string, version: number, from: TemplateSource) => ({ templateId, version, from }),
  ).gives<TemplateSaved>(),
  renameTemplate: call('NEWSLETTERS_TEMPLATE_RENAME', (templateId: string, version: number, name: string) => ({
    templateId,
    version,
    name,
  })).gives<TemplateSaved>(),
  deleteTemplate: call('NEWSLETTERS_TEMPLATE_DELETE', (templateId: string, version: number) => ({
    templateId,
    version,
  })).gives<{ ok: true } | NewsletterRefusal>(),
  createDraft: call('NEWSLETTERS_CREATE', asGiven<DraftInput>).gives<NewsletterCreated>(),
  get: call('NEWSLETTERS_GET', (newsletterId: string) => ({ newsletterId })).gives<NewsletterOpened>(),
  save: call('NEWSLETTERS_SAVE', (newsletterId: string, version: number, spec: EmailBlockSpec) => ({
    newsletterId,
    version,
    spec,
  })).gives<NewsletterSaved>(),
  preview: call('NEWSLETTERS_PREVIEW', (newsletterId: string, req: EmailPreviewRequest) => ({
    newsletterId,
    req,
  })).gives<NewsletterPreview>(),
  notes: call('NEWSLETTERS_NOTES').gives<NotesAnswer>(),
  markNoteSeen: call('NEWSLETTERS_NOTE_SEEN', (noteId: NoteId) => ({ noteId })).gives<
    Extract<NotesAnswer, { ok: true }> | { ok: false; error: string }
  >(),
}

/**
 * `check` and `save` each get the full HTML; nothing from the check is passed on to the save. Mind
 * whose `version` is meant: it stands beside the newsletter's id in `saveNewsletterValues`, but
 * beside the template's id in `replaceImage`.
 */
export const designImports = {
  check: call('EMAIL_IMPORTS_CHECK', (html: string) => ({ html })).gives<ImportCheck>(),
  save: call('EMAIL_IMPORTS_SAVE', (html: string, name: string) => ({ html, name })).gives<ImportSaved>(),
  get: call('EMAIL_IMPORTS_GET', (templateId: string) => ({ templateId })).gives<ImportOpened>(),
  pickFile: call('EMAIL_IMPORTS_PICK_FILE').gives<PickedFile>(),
  saveNewsletterValues: call(
    'NEWSLETTERS_SAVE_IMPORTED',
    (newsletterId: string, version: number, templateId: string, values: Record<string, string>) => ({
      newsletterId,
      version,
      templateId,
      values,
    }),
  ).gives<NewsletterSaved>(),
  replaceImage: call(
    'EMAIL_IMPORTS_REPLACE_IMAGE',
    (templateId: string, version: number, field: string, imageId: string, alt: string) => ({
      templateId,
      version,
      field,
      imageId,
      alt,
    }),
  ).gives<ImageReplaced>(),
}

/**
 * Shared by the two calls on a single member, so their payloads stay alike. Both ids are strings,
 * and swapping them would compile.
 */
const member = (listId: string, memberId: string) => ({ listId, memberId })

/**
 * `create` insists on a name and leaves the other fields optional, while `update` takes whichever
 * fields change. An empty `confirmName` is dropped: `remove('l1', '')` sends `{ listId: 'l1' }`,
 * the same as giving no name. Unsubscribing and removing a member are separate channels with equal
 * payloads, so only the method chosen tells them apart.
 */
export const mailingLists = {
  list: call('MAILING_LISTS_LIST').gives<MailingListsAnswer>(),
  create: call('MAILING_LISTS_CREATE', asGiven<Partial<ListFields> & { name: string }>).gives<ListSaved>(),
  update: call('MAILING_LISTS_UPDATE', (listId: string, patch: Partial<ListFields>) => ({
    listId,
    patch,
  })).gives<ListSaved>(),
  remove: call('MAILING_LISTS_REMOVE', (listId: string, confirmName?: string) => ({
    listId,
    ...(confirmName && { confirmName }),
  })).gives<ListChanged>(),
  members: call('MAILING_LISTS_MEMBERS', (listId: string, query: MembersQuery = {}) => ({
    listId,
    query,
  })).gives<MembersPage>(),
  unsubscribeMember: call('MAILING_LISTS_UNSUBSCRIBE_MEMBER', member).gives<ListChanged>(),
  removeMember: call('MAILING_LISTS_REMOVE_MEMBER', member).gives<ListChanged>(),
  exportCsv: call('MAILING_LISTS_EXPORT_CSV', (listId: string) => ({ listId })).gives<ListExported>(),
  markSeen: call('MAILING_LISTS_SEEN', (listId: string) => ({ listId })).gives<ListChanged>(),
  newsletterState: call('NEWSLETTERS_STATE').gives<NewsletterState>(),
}
