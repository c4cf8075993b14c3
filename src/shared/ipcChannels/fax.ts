import {
  faxNewsOf,
  type ClientFromFax,
  type FaxChange,
  type FaxContactInput,
  type FaxNews,
  type FaxToSend,
} from '#shared/fax.ts'

import { asGiven, call, push } from './define.ts'

export const fax = {
  list: call('FAX_LIST'),
  listOlder: call('FAX_LIST_OLDER', (cursor: string) => ({ cursor })),
  get: call('FAX_GET', (faxId: string) => ({ faxId })),
  open: call('FAX_OPEN', (faxId: string) => ({ faxId })),
  setDone: call('FAX_SET_DONE', (faxId: string, done: boolean) => ({ faxId, done })),
  attachContact: call('FAX_ATTACH_CONTACT', (faxId: string, contactId: string | null) => ({ faxId, contactId })),
  remove: call('FAX_REMOVE', (faxId: string) => ({ faxId })),
  download: call('FAX_DOWNLOAD', (faxId: string) => ({ faxId })),
  print: call('FAX_PRINT', (pages: string[]) => ({ pages })),
  send: call('FAX_SEND', asGiven<FaxToSend>),
  update: call('FAX_UPDATE', (faxId: string, change: FaxChange) => ({ faxId, change })),
  createContact: call('FAX_CREATE_CONTACT', (faxId: string, input: ClientFromFax) => ({ faxId, input })),
  downloadConfirmation: call('FAX_DOWNLOAD_CONFIRMATION', (faxId: string) => ({ faxId })),
  composePdf: call('FAX_COMPOSE', (images: string[]) => ({ images })),
  contacts: call('FAX_CONTACTS'),
  saveContact: call('FAX_SAVE_CONTACT', (input: FaxContactInput, existing?: { id: string; rev: number } | null) => ({
    input,
    existing: existing ?? null,
  })),
  removeContact: call('FAX_REMOVE_CONTACT', (id: string) => ({ faxId: id })),
  labels: call('FAX_LABELS'),
  submissionPdf: call('FAX_SUBMISSION_PDF', (submissionIds: string[]) => ({ submissionIds })),
  usage: call('FAX_USAGE'),
  numbers: call('FAX_NUMBERS'),
  searchNumbers: call('FAX_SEARCH_NUMBERS', (areaCode: string) => ({ areaCode })),
  orderNumber: call('FAX_ORDER_NUMBER', (phoneNumber: string, displayName: string) => ({ phoneNumber, displayName })),
  renameNumber: call('FAX_RENAME_NUMBER', (id: string, displayName: string) => ({ id, displayName })),
  releaseNumber: call('FAX_RELEASE_NUMBER', (id: string, confirmPhoneNumber: string) => ({ id, confirmPhoneNumber })),
  onChange: push('FAX_CHANGED', (change: FaxNews) => [faxNewsOf(change)]),
}
