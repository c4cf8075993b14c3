import type {
  EmbedCode,
  FormConfig,
  FormDraft,
  FormList,
  FormPatch,
  FormToPreview,
  FormToPublish,
  InboxPerson,
  NewForm,
  PracticeWebsite,
  UploadedPdf,
} from '#shared/forms/forms.ts'
import {
  INBOX_ROWS,
  type ExportResult,
  type FormsInboxRow,
  type InboxFailure,
  type InboxState,
  type SubmissionDetail,
  type SubmissionStatus,
} from '#shared/forms/formsInbox.ts'
import type {
  ClientDetails,
  EditNotice,
  SendFormsInput,
  SentActionResult,
  SentDetail,
  SentRow,
} from '#shared/forms/formsSent.ts'
import type { NewPacket, Packet, PacketFormOption, PacketItem, PacketPatch } from '#shared/forms/packets.ts'
import type { Newest } from '#shared/values/newest.ts'

import { asGiven, call, nothing, push } from './define.ts'

export const forms = {
  list: call('FORMS_LIST').gives<FormList>(),
  getConfig: call('FORMS_GET_CONFIG', (formId: string) => ({ formId })).gives<FormConfig | null>(),
  create: call('FORMS_CREATE', asGiven<NewForm>).gives<{ form_id: string; name: string }>(),
  update: call('FORMS_UPDATE', (formId: string, patch: FormPatch) => ({ formId, patch })).gives<void>(),
  /** The new version is null when it couldn't be read back. */
  publish: call('FORMS_PUBLISH', (formId: string, input: FormToPublish) => ({ formId, input })).gives<{
    config_version: number | null
  }>(),
  /** Closes those days on the published booking step, or opens them again. Gives the days for which that is a change. */
  setDaysOff: call('FORMS_SET_DAYS_OFF', (formId: string, days: string[], off: boolean) => ({
    formId,
    days,
    off,
  })).gives<string[]>(),
  /** Offers the waitlist on the published booking step, or takes it away. */
  setWaitlist: call('FORMS_SET_WAITLIST', (formId: string, on: boolean) => ({ formId, on })).gives<void>(),
  setEnabled: call('FORMS_SET_ENABLED', (formId: string, enabled: boolean) => ({ formId, enabled })).gives<void>(),
  setRecipients: call('FORMS_SET_RECIPIENTS', (formId: string, mode: 'all' | 'selected', ids: Newest<string[]>) => ({
    formId,
    mode,
    ids,
  })).gives<void>(),
  setNotifyEmails: call('FORMS_SET_NOTIFY_EMAILS', (formId: string, emails: Newest<string[]>) => ({
    formId,
    emails,
  })).gives<void>(),
  setOrigins: call('FORMS_SET_ORIGINS', (formId: string, origins: Newest<string[]>) => ({
    formId,
    origins,
  })).gives<void>(),
  remove: call('FORMS_REMOVE', (formId: string) => ({ formId })).gives<void>(),
  duplicate: call('FORMS_DUPLICATE', (formId: string) => ({ formId })).gives<{ form_id: string }>(),
  people: call('FORMS_PEOPLE').gives<InboxPerson[]>(),
  preview: call('FORMS_PREVIEW', asGiven<FormToPreview>).gives<{ preview_url: string }>(),
  saveQrPng: call('FORMS_SAVE_QR_PNG', asGiven<{ name: string; dataUrl: string }>).gives<{ saved: boolean }>(),
  embedSnippet: call('FORMS_EMBED_SNIPPET', (formId: string, origin: string, rotate?: boolean) => ({
    formId,
    origin,
    rotate: rotate === true,
  })).gives<EmbedCode>(),
  domains: call('FORMS_DOMAINS').gives<{ domains: PracticeWebsite[] }>(),
  addDomain: call('FORMS_ADD_DOMAIN', (domain: string) => ({ domain })).gives<void>(),
  pickPdf: call('FORMS_PICK_PDF').gives<UploadedPdf | null>(),
  getDraft: call('FORMS_GET_DRAFT', (formId: string) => ({ formId })).gives<FormDraft | null>(),
  saveDraft: call('FORMS_SAVE_DRAFT', (formId: string, draft: FormDraft) => ({ formId, draft })).gives<void>(),
  clearDraft: call('FORMS_CLEAR_DRAFT', (formId: string) => ({ formId })).gives<void>(),
  countDrafts: call('FORMS_COUNT_DRAFTS').gives<number>('It returns a number and no content.'),
}

export const formsInbox = {
  state: call('FORMS_INBOX_STATE').gives<InboxState>(),
  /** The newest of each status, at most so many. */
  list: call('FORMS_INBOX_LIST', (most: number = INBOX_ROWS) => ({ most })).gives<FormsInboxRow[]>(),
  get: call('FORMS_INBOX_GET', (submissionId: string) => ({ submissionId })).gives<SubmissionDetail | null>(),
  /** Whether this person deleted it from this computer. */
  wasDeleted: call('FORMS_INBOX_WAS_DELETED', (submissionId: string) => ({ submissionId })).gives<boolean>(),
  setStatus: call('FORMS_INBOX_SET_STATUS', (submissionIds: string[], status: SubmissionStatus) => ({
    submissionIds,
    status,
  })).gives<{ updated: number }>(),
  remove: call('FORMS_INBOX_REMOVE', (submissionIds: string[]) => ({ submissionIds })).gives<{ deleted: number }>(),
  sync: call('FORMS_INBOX_SYNC').gives<InboxState>(),
  failures: call('FORMS_INBOX_FAILURES').gives<InboxFailure[]>(),
  retry: call('FORMS_INBOX_RETRY').gives<{ opened: number; still: number }>(),
  saveAttachment: call('FORMS_INBOX_SAVE_ATTACHMENT', (submissionId: string, fieldId: string, index: number) => ({
    submissionId,
    fieldId,
    index,
  })).gives<ExportResult>(),
  exportPdf: call('FORMS_INBOX_EXPORT_PDF', (submissionIds: string[]) => ({ submissionIds })).gives<ExportResult>(),
  exportZip: call('FORMS_INBOX_EXPORT_ZIP', (submissionIds: string[], password: string) => ({
    submissionIds,
    password,
  })).gives<ExportResult>(),
  onChange: push('FORMS_INBOX_CHANGED', nothing),
}

export const formsSent = {
  list: call('FORMS_SENT_LIST').gives<SentRow[]>(),
  get: call('FORMS_SENT_GET', (id: string) => ({ id })).gives<SentDetail | null>(),
  copyLink: call('FORMS_SENT_COPY_LINK', (id: string) => ({ id })).gives<SentActionResult>(),
  sendReminder: call('FORMS_SENT_SEND_REMINDER', (id: string) => ({ id })).gives<SentActionResult>(),
  changeDueDate: call('FORMS_SENT_CHANGE_DUE_DATE', (id: string, deadlineIso: string) => ({
    id,
    deadlineIso,
  })).gives<SentActionResult>(),
  revoke: call('FORMS_SENT_REVOKE', (id: string) => ({ id })).gives<SentActionResult>(),
  send: call('FORMS_SENT_SEND', asGiven<SendFormsInput>).gives<SentActionResult<{ id: string }>>(),
  resend: call('FORMS_SENT_RESEND', (id: string) => ({ id })).gives<SentActionResult>(),
  reactivate: call('FORMS_SENT_REACTIVATE', (id: string, dueDate: string) => ({
    id,
    dueDate,
  })).gives<SentActionResult>(),
  editRecipient: call('FORMS_SENT_EDIT_RECIPIENT', (id: string, client: ClientDetails) => ({ id, ...client })).gives<
    SentActionResult<EditNotice>
  >(),
}

export const formsPackets = {
  list: call('FORMS_PACKETS_LIST').gives<Packet[]>(),
  forms: call('FORMS_PACKETS_FORMS').gives<PacketFormOption[]>(),
  create: call('FORMS_PACKETS_CREATE', asGiven<NewPacket>).gives<Packet>(),
  save: call('FORMS_PACKETS_SAVE', (bundleId: string, patch: PacketPatch, itemsBefore?: PacketItem[]) => ({
    bundleId,
    patch,
    itemsBefore,
  })).gives<Packet>(),
  remove: call('FORMS_PACKETS_REMOVE', (bundleId: string) => ({ bundleId })).gives<void>(),
}
