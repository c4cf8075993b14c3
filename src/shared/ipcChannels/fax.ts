import {
  faxChangeFrom,
  type AvailableFaxNumber,
  type ClientOfFax,
  type FaxAnswer,
  type FaxChange,
  type FaxContact,
  type FaxContactInput,
  type FaxContactsResult,
  type FaxListResult,
  type FaxNumber,
  type FaxNumbersResult,
  type FaxRecord,
  type FaxToSend,
  type FaxUpdate,
  type NewClientFromFax,
  type SavedFaxLabel,
  type SentFax,
} from '#shared/practice/fax.ts'

import { asGiven, call, push } from './define.ts'

type Changed = FaxAnswer<{ fax: FaxRecord }>
type Pdf = FaxAnswer<{ pdfB64: string }>
/** `saved` is false when the person cancelled the dialog. */
type Saved = FaxAnswer<{ saved: boolean }>
type OwnNumber = FaxAnswer<{ number: FaxNumber }>

const oneFax = (faxId: string) => ({ faxId })

export const fax = {
  list: call('FAX_LIST').gives<FaxListResult>(),
  listOlder: call('FAX_LIST_OLDER', (cursor: string) => ({ cursor })).gives<FaxListResult>(),
  get: call('FAX_GET', oneFax).gives<FaxAnswer<{ fax: FaxRecord | null }>>(),
  open: call('FAX_OPEN', oneFax).gives<FaxAnswer<{ pdf: Blob }>>(),
  setDone: call('FAX_SET_DONE', (faxId: string, done: boolean) => ({ faxId, done })).gives<Changed>(),
  remove: call('FAX_REMOVE', oneFax).gives<FaxAnswer>(),
  download: call('FAX_DOWNLOAD', oneFax).gives<Saved>(),
  print: call('FAX_PRINT', (pages: string[]) => ({ pages })).gives<FaxAnswer>(),
  send: call('FAX_SEND', asGiven<FaxToSend>).gives<FaxAnswer<SentFax>>(),
  update: call('FAX_UPDATE', (faxId: string, change: FaxUpdate) => ({ faxId, change })).gives<Changed>(),
  createContact: call('FAX_CREATE_CONTACT', (faxId: string, input: NewClientFromFax) => ({ faxId, input })).gives<
    FaxAnswer<ClientOfFax>
  >(),
  downloadConfirmation: call('FAX_DOWNLOAD_CONFIRMATION', oneFax).gives<Saved>(),
  composePdf: call('FAX_COMPOSE', (images: string[]) => ({ images })).gives<Pdf>(),
  contacts: call('FAX_CONTACTS').gives<FaxContactsResult>(),
  saveContact: call('FAX_SAVE_CONTACT', (input: FaxContactInput, existing?: { id: string; rev: number } | null) => ({
    input,
    existing: existing ?? null,
  })).gives<FaxAnswer<{ contact: FaxContact; created: boolean }>>(),
  removeContact: call('FAX_REMOVE_CONTACT', (officeId: string) => ({ officeId })).gives<FaxAnswer>(),
  labels: call('FAX_LABELS').gives<SavedFaxLabel[]>(),
  submissionPdf: call('FAX_SUBMISSION_PDF', (submissionIds: string[]) => ({ submissionIds })).gives<
    FaxAnswer<{ pdfB64: string; name: string }>
  >(),
  numbers: call('FAX_NUMBERS').gives<FaxNumbersResult>(),
  searchNumbers: call('FAX_SEARCH_NUMBERS', (areaCode: string) => ({ areaCode })).gives<
    FaxAnswer<{ numbers: AvailableFaxNumber[] }>
  >(),
  orderNumber: call('FAX_ORDER_NUMBER', (phoneNumber: string, displayName: string) => ({
    phoneNumber,
    displayName,
  })).gives<OwnNumber>(),
  renameNumber: call('FAX_RENAME_NUMBER', (id: string, displayName: string) => ({
    id,
    displayName,
  })).gives<OwnNumber>(),
  releaseNumber: call('FAX_RELEASE_NUMBER', (id: string, confirmPhoneNumber: string) => ({
    id,
    confirmPhoneNumber,
  })).gives<FaxAnswer>(),
  onChange: push('FAX_CHANGED', (change: FaxChange) => [faxChangeFrom(change)]),
}
