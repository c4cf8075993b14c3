import type { ListRefusal, MailingListsAnswer } from '#shared/mailingLists.ts'

import { asGiven, call } from './define.ts'

export const newsletters = {
  list: call('NEWSLETTERS_LIST'),
  designs: call('NEWSLETTERS_DESIGNS', (wordSet?: string) => (wordSet ? { wordSet } : {})),
  cancel: call('NEWSLETTERS_CANCEL', (newsletterId: string, version: number) => ({ newsletterId, version })),
  templates: call('NEWSLETTERS_TEMPLATES'),
  saveTemplate: call('NEWSLETTERS_TEMPLATE_SAVE', asGiven<unknown>),
  replaceTemplate: call('NEWSLETTERS_TEMPLATE_REPLACE', (templateId: string, version: number, from: unknown) => ({
    templateId,
    version,
    from,
  })),
  renameTemplate: call('NEWSLETTERS_TEMPLATE_RENAME', (templateId: string, version: number, name: string) => ({
    templateId,
    version,
    name,
  })),
  deleteTemplate: call('NEWSLETTERS_TEMPLATE_DELETE', (templateId: string, version: number) => ({
    templateId,
    version,
  })),
  createDraft: call('NEWSLETTERS_CREATE', asGiven<unknown>),
  get: call('NEWSLETTERS_GET', (newsletterId: string) => ({ newsletterId })),
  save: call('NEWSLETTERS_SAVE', (newsletterId: string, version: number, spec: unknown) => ({
    newsletterId,
    version,
    spec,
  })),
  preview: call('NEWSLETTERS_PREVIEW', (newsletterId: string, req: unknown) => ({ newsletterId, req })),
  notes: call('NEWSLETTERS_NOTES'),
  markNoteSeen: call('NEWSLETTERS_NOTE_SEEN', (noteId: string) => ({ noteId })),
}

export const designImports = {
  check: call('EMAIL_IMPORTS_CHECK', (html: string) => ({ html })),
  save: call('EMAIL_IMPORTS_SAVE', (html: string, name: string) => ({ html, name })),
  get: call('EMAIL_IMPORTS_GET', (templateId: string) => ({ templateId })),
  pickFile: call('EMAIL_IMPORTS_PICK_FILE'),
  saveNewsletterValues: call(
    'NEWSLETTERS_SAVE_IMPORTED',
    (newsletterId: string, version: number, templateId: string, values: unknown) => ({
      newsletterId,
      version,
      templateId,
      values,
    }),
  ),
  replaceImage: call(
    'EMAIL_IMPORTS_REPLACE_IMAGE',
    (templateId: string, version: number, field: string, imageId: string, alt: string) => ({
      templateId,
      version,
      field,
      imageId,
      alt,
    }),
  ),
}

export const mailingLists = {
  list: call('MAILING_LISTS_LIST').gives<MailingListsAnswer>(),
  create: call('MAILING_LISTS_CREATE', asGiven<unknown>),
  update: call('MAILING_LISTS_UPDATE', (listId: string, patch: unknown) => ({ listId, patch })),
  remove: call('MAILING_LISTS_REMOVE', (listId: string, confirmName?: string) => ({
    listId,
    ...(confirmName && { confirmName }),
  })),
  members: call('MAILING_LISTS_MEMBERS', (listId: string, query: object = {}) => ({ listId, query })),
  unsubscribeMember: call('MAILING_LISTS_UNSUBSCRIBE_MEMBER', (listId: string, memberId: string) => ({
    listId,
    memberId,
  })),
  removeMember: call('MAILING_LISTS_REMOVE_MEMBER', (listId: string, memberId: string) => ({ listId, memberId })),
  exportCsv: call('MAILING_LISTS_EXPORT_CSV', (listId: string) => ({ listId })),
  markSeen: call('MAILING_LISTS_SEEN', (listId: string) => ({ listId })).gives<{ ok: true } | ListRefusal>(),
  newsletterState: call('NEWSLETTERS_STATE'),
}
