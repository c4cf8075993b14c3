/** A public key, and its private half wrapped under the password. */
const KEY_PAIR = 'public_key_b64 wrapped_private_key{nonce ciphertext}'
/**
 * One key's copy, sent alone for a member's own key on a line, and once per record in the
 * `line_keys`, `practice_keys` and `inbox_keys` of a password change. Here `nonce` and
 * `ciphertext` lie flat beside the public key, while KEY_PAIR nests the same two names in
 * `wrapped_private_key`, so neither constant can replace the other. The version is already in the
 * string, so a template must not add it again. For a line the record expands to `line_keys{line_id
 * key_version public_key_b64 nonce ciphertext}`.
 */
const PASSWORD_COPY = 'key_version public_key_b64 nonce ciphertext'
/**
 * Body of the write that replaces a sender's readers. `readers` and `signed_list` carry no braces,
 * so the notation treats both as plain fields and says nothing of what lies inside them; a list of
 * records with named fields would need braces here. `list_version` and `issued_at` sit beside the
 * signed list as fields of their own. Like the other constants, this one must stay above WRITES:
 * that object reads them while the module loads, and a `const` read before its declaration throws.
 */
const READER_LIST = 'readers signed_list signer_device_id list_version issued_at'
/**
 * Shared by the approval of a device and its backfill, so a field added here is admitted on both
 * routes at once. The braces close before `signature_b64`: the signature travels next to the
 * record and is not one of the record's fields. Who signed, by kind and by device, and when it was
 * issued are inside the record. The device has two public keys here, `device_public_key_b64` and
 * `device_signing_public_key_b64`, and a body that puts either at the top level, outside `record`,
 * does not match this shape.
 */
const SIGNED_APPROVAL =
  'record{sub practice_id device_id device_public_key_b64 device_signing_public_key_b64 signer_kind signer_device_id issued_at} signature_b64'
/**
 * Used for cancelling an appointment and for cancelling a booking, which are separate routes with
 * the same three flat fields. Other cancel routes, such as those for bulk texts, newsletters and
 * payment requests, have entries of their own and do not follow a change made here. The string
 * lists what a body may hold, not what it must hold, so it does not say which of the three a
 * caller has to send, nor which values `cancel_source` takes.
 */
const CANCELLATION = 'cancel_source client_asked_at rescheduled'
/**
 * The part that sending a group text and previewing it have in common. Only the sending route
 * appends ` send_at`, so a preview that carries a time falls outside its list. `line_id` occurs
 * twice on purpose of the notation: once at the top level and once within `audience`, and the
 * braces keep the two apart. `audience` names the fields for every `kind` together, for example
 * `list_id`, `numbers` or `form_id`, without tying any of them to a kind, so this string cannot
 * catch a mismatched pair.
 */
const GROUP_TEXT =
  'line_id audience{kind list_id numbers session_id months line_id form_id ids clinician_sub from to line_numbers} body moment cancel_appointments start_after_seconds'
/**
 * Creating a mailing list and changing one take the same fields, so both routes use this string
 * unaltered. A field meant for only one of them has to be appended in that route's template, as
 * the email templates do with `version archived`, and not added here. Changing a list carries no
 * `version`, unlike changing a newsletter. Deleting a list uses none of these names: it has its
 * own field, `confirm_name`, which is distinct from the `confirm_` fields in this string.
 */
const MAILING_LIST = 'name description confirm_required confirm_subject confirm_body confirmed_message notify'
/**
 * Creating a template uses this as it stands, and changing one adds `version` and `archived`
 * behind it. The preview route spells out its own list, because it has no `name` and takes
 * `empty_fields` instead; a field added here therefore does not reach the preview until it is
 * added there too. `spec{*}` and `secure{*}` are open records, so a change inside either needs no
 * edit here, but a misspelt field inside them is not noticed by this list either.
 */
const EMAIL_TEMPLATE = 'name sends_as subject spec{*} secure{*}'
/**
 * Only the inside of a record: the fax route supplies the name and the braces, which gives
 * `label_text{ciphertext_b64 key_version hash}`. Used without those braces, the three names would
 * become fields of the fax change itself. That change also has a separate field `label`, which is
 * not part of this record. The contact saved while sending a fax has a similar record, but without
 * `hash`, so it is written out in its own route and should not be swapped for this one.
 */
const FAX_LABEL = 'ciphertext_b64 key_version hash'
/**
 * Creating a bundle takes exactly these fields; replacing one takes them plus five more, the slug
 * and the four settings for branding and the hosted header. Those five are therefore outside the
 * list when a bundle is created. `items` is a list of records, and each record points to a form by
 * `form_id` and has its own `order_index`, `title_override` and `description_override`. The
 * overrides belong to the item, while `title` and `description` before the braces belong to the
 * whole bundle.
 */
const PACKET = 'name title description enabled items{form_id required order_index title_override description_override}'
/**
 * Unlike FAX_LABEL, this holds the field's name and braces as well, so the templates set it
 * straight among the top-level fields. Wrapping it again would nest `items` inside another record.
 * Creating a payment request and changing one both use it, so the shape of an item cannot drift
 * between them; the change puts `version` before it. The space around the inserted text matters,
 * since names are told apart by spaces: `version${PAYMENT_ITEMS}` would yield the single name
 * `versionitems`.
 */
const PAYMENT_ITEMS = 'items{service_id label amount_cents quantity}'
/**
 * Serves both the team's own message route and the one under a line, whose path already names the
 * line, so no `line_id` is listed. `channel_id` and `recipient_id` are both permitted on either
 * route, and nothing in the string makes one exclude the other. `mentions` and `attachments` are
 * plain fields without a described inside, while `extras{*}` is a record passed through with
 * whatever it holds. Removing a name here affects both routes, even if just one of them sends it.
 */
const TEAM_MESSAGE = 'body mentions attachments extras{*} idempotency_key channel_id recipient_id'
/**
 * Everything sits inside `content`, and the braces close at the end of the string, so what a
 * template appends lands beside the record: submitting gives `content{...} accept_fee_cents`. The
 * check route uses the string alone and so has no place for a fee. The opt-in page takes
 * `opt_in_methods` and `privacy_policy_url` at the top level, which is why it has its own list.
 * These names are in snake case, unlike the `campaignContent` record of the 10DLC route, so fields
 * cannot be copied between the two.
 */
const TOLL_FREE =
  'content{use_case message_volume description message_flow sample1 sample2 opt_in_methods opt_in_image_urls help_message optin_message privacy_policy_url contact_first_name contact_last_name contact_email contact_phone}'
/**
 * The inside of `service_address` when a number's move is edited; the template adds the name and
 * the braces. Addresses are spelt differently elsewhere in WRITES, so this is no general address:
 * the 911 route has `street_address`, `locality` and `administrative_area`, and the mailing
 * address has `line1` and `line2`. Replacing one of those with this constant would change which
 * names that route admits. Within the braces `street` and `city` are fields of the address, not of
 * the move itself.
 */
const ADDRESS = 'street extended city state postal_code'
// The record goes back whole, with what the screens don't edit.
const CALENDAR =
  'enabled slot_duration_minutes advance_days_min advance_days_max buffer_minutes max_per_slot waitlist_enabled timezone weekly_hours{day start_time end_time} blocked_dates video_link modality_options clinician_sub clinician_subs display_timezone reminder_hours_before accent_color calendar_line_id notify_line_id hours_source'

/**
 * What each write may hold; the service refuses everything else. Braces hold the fields of a record, or of each record of
 * a list, and `{*}` stands for a record that the service keeps as it comes. The fields after "?" are the query's. A lone
 * "*" is for files, and for what pages in a client's browser send.
 */
export const WRITES: Record<string, string> = {
  // Signing in, and this computer
  'POST /portal/': '*',
  'POST /v1/accounts:signInWithPassword': 'email password returnSecureToken ?key',
  'POST /device/start': 'client_context{product_hint return_to}',
  'POST /device/poll': 'device_code',
  'POST /session/upgrade': '',
  'POST /session/switch-practice': 'practice_id',
  'POST /session/renew-device': 'sub device_id signed_at nonce signature password',
  'POST /devices/session-key': 'public_key platform protection',
  'DELETE /devices/session-key': '',
  'POST /devices/proof-key': 'public_key platform',
  'DELETE /devices/proof-key': '',
  'POST /auth/proof/challenge': 'action method route path_params{*} request_id body_sha256 amount_cents',
  'POST /devices/register': 'device_id platform device_name os app_id public_key_b64 public_key',
  'POST /devices/me/release': '',
  'POST /devices/:id/revoke': 'reason',
  'POST /realtime/token': 'device_id',
  'POST /legal/accept': 'documents client',

  // Keys
  'POST /users/me/key-salt': 'salt',
  'POST /users/me/signing-root': 'public_key_b64 wrapped_private{nonce ciphertext} rewrap{issued_at signature_b64}',
  'POST /devices/:id/signing-key': 'signing_public_key_b64',
  'POST /devices/:id/approval': SIGNED_APPROVAL,
  'POST /devices/:id/approval/backfill': SIGNED_APPROVAL,
  'POST /link-requests': 'app_id scope_type device_id device_public_key_b64 scopes_requested',
  'POST /link-requests/:id/approve': 'sealed_keys{scope_type scope_id ciphertext_b64}',
  'POST /link-requests/:id/deny': '',
  'POST /device-links/self': 'app_id scope_type device_id scope_ids',
  'POST /device-links/recover': 'device_id recovery_code_verifier remove_other_devices',
  'POST /device-links/:id/revoke': 'reason',
  'POST /practice-key': `device_id ${KEY_PAIR}`,
  'POST /practice-key/wrapped': `key_version ${KEY_PAIR}`,
  'POST /practice-key/key-updates': 'key_version updates{device_id sub ciphertext_b64}',
  'POST /practice-key/rotate': `expected_version ${KEY_PAIR}`,
  'POST /inbox-keys': `device_id ${KEY_PAIR}`,
  'POST /inbox-keys/wrapped': `key_version ${KEY_PAIR}`,
  'POST /lines/:id/keypair': KEY_PAIR,
  'POST /lines/:id/members/me/wrapped-key': PASSWORD_COPY,
  'POST /lines/:id/key-updates': 'key_version updates{device_id sub ciphertext_b64}',
  'PUT /me/key-backup':
    'code_hash kdf{alg opslimit memlimit salt_b64} backup_public_key_b64 parts{scope_type scope_id key_versions sealed_b64}',
  'POST /me/key-backup/open': 'code_hash',
  'PUT /me/recovery-code': 'verifier',
  'POST /me/security-event': 'type sender_id target_device_id reason',

  // The account
  'PATCH /me': 'first_name last_name display_name',
  'POST /me/avatar/initiate': 'content_type size_bytes',
  'POST /me/avatar/finalize': 'gcs_path',
  'DELETE /me/avatar': '',
  'POST /me/change-email': 'new_email',
  'POST /me/mobile/send-code': 'phone',
  'POST /me/mobile/verify': 'code',
  'POST /me/password': `current_password new_password old_salt new_salt line_keys{line_id ${PASSWORD_COPY}} practice_keys{${PASSWORD_COPY}} inbox_keys{${PASSWORD_COPY}} unreadable{line_keys{line_id key_version} practice_keys{key_version} inbox_keys{key_version}}`,
  'POST /me/devices/sign-out-others': '',
  'POST /account/delete-request': 'confirm',
  'POST /practice/close-request': 'confirm_name',

  // The practice and its team
  'PATCH /practice': 'brand_color caller_id_name powered_by{*} timezone',
  'PATCH /practice/slug': 'practice_slug',
  'POST /uploads/logo/initiate': 'content_type size_bytes',
  'POST /uploads/logo/finalize': 'gcs_path',
  'DELETE /uploads/logo': '',
  'PATCH /practice/business-info':
    'legal_name display_name entity_type ein street city state postal_code country website specialty ehr_interest',
  'PUT /practice/mailing-address': 'line1 line2 city state postal_code',
  'DELETE /practice/mailing-address': '',
  'PUT /practice/hours': 'hours{timezone weekly{*} closed_days{date reason}}',
  'PUT /practice/client-location': 'mode',
  'PUT /practice/messaging-settings': 'quiet_hours{*} reminders{*} link_previews{enabled}',
  'POST /practice/quick-replies': 'label body',
  'PATCH /practice/quick-replies/:id': 'label body',
  'DELETE /practice/quick-replies/:id': '',
  'PUT /practice/quick-replies/order': 'ids',
  'POST /practice/quick-replies/import': 'replies{label body}',
  'POST /practice/invites': 'email role line_ids',
  'POST /practice/invites/:id/resend': '',
  'POST /practice/invites/revoke': 'invite_id',
  'POST /invites/:invite/revoke': '',
  'PATCH /practice/users/:id/role': 'role',
  'DELETE /practice/members/:sub': 'complete_without_handover',
  'POST /practice/members/:id/successors': 'assignments{sender_id successor_sub}',
  'POST /practice/members/:sub/reset-mfa': '',
  'POST /practice/members/:id/devices/:device/remove': '',
  'POST /practice/members/:id/send-password-reset': '',
  'POST /practice/members/:id/two-step-reminder': '',

  // Lines
  'POST /lines':
    'phone_number display_name ein legal_name entity_type website emergency_address_id emergency_line_id forwarded_from',
  'PATCH /lines/:id':
    'display_name timezone forwarding_rule{*} ai_enabled owner{kind person_user_id} caller_id_name_override voicemail_enabled voicemail_greeting voicemail_voice voicemail_ring_seconds hold_music{enabled track_id audio_url} spam_filter{enabled blocked_numbers source} chat_widget_config{*}',
  'DELETE /lines/:id': '',
  'PATCH /lines/:id/status': 'line_status',
  'PATCH /lines/:id/forwarding': 'forwarding_rule{*}',
  'PATCH /lines/:id/auto-reply': 'auto_reply_rules{*}',
  'PATCH /lines/:id/calendar': 'calendar_config{*}',
  'PATCH /lines/:id/missed-call-text': 'missed_call_text{*}',
  'PATCH /lines/:id/call-recording': 'call_recording{*}',
  'PATCH /lines/:id/ehr/config': 'ehr_config{*}',
  'POST /lines/:id/close': 'reason until mode forward_to',
  'POST /lines/:id/reopen': '',
  'POST /lines/:id/repair': '',
  'POST /lines/:id/members': 'user_id role',
  'DELETE /lines/:id/members/:sub': '',
  'PUT /lines/:id/ringing/me': 'device_id rings',
  'PUT /lines/:id/forwarded-from': 'number',
  'POST /lines/:id/forwarding-check': '',
  'POST /oauth/:provider/start-url': 'line_id',
  'PUT /me/calls/pause': 'hours',
  'DELETE /me/calls/pause': '',
  'PUT /me/calls/settings': 'pause_hours',

  // 911
  'POST /practice/emergency-addresses':
    'address{street_address extended_address locality administrative_area postal_code} make_default',
  'POST /practice/emergency-acknowledgment': 'advisory_version',
  'PUT /lines/:id/emergency-address': 'address_id',
  'POST /practice/emergency-dialled': 'number event_id source line_id device_id',
  'POST /lines/:id/emergency-dialled': 'number event_id',

  // Calls
  'POST /lines/:id/call-identity': '?purpose',
  'POST /devices/ring-login/challenge': 'device_id sub',
  'POST /devices/ring-login': 'challenge_id device_id sub line_id proof',
  'POST /lines/:id/calls/answer': '',
  'POST /lines/:id/calls/hangup': '',
  'POST /lines/:id/calls/voicemail': '',
  'POST /lines/:id/calls/hold': '',
  'POST /lines/:id/calls/unhold': '',
  'POST /lines/:id/calls/send-to-ai': 'check caller_number',
  'POST /lines/:id/calls/:callId/done': '',
  'DELETE /lines/:id/calls/:callId/done': '',
  'POST /lines/:id/calls/:callId/allow': '',
  'DELETE /lines/:id/calls/:callId/allow': '',
  'POST /lines/:id/calls/:callId/crisis-handled': 'reason',
  'DELETE /lines/:id/calls/:callId/crisis-handled': '',
  'POST /lines/:id/crisis-callback': 'call_id number',
  'DELETE /lines/:id/calls/:callId/recording': '',
  'POST /practice/blocked-numbers': 'number source line_ids',
  'DELETE /practice/blocked-numbers/:number': '',

  // Texts, and other messages to clients
  'POST /lines/:id/sms/send': 'to body msg_id media_urls send_at',
  'DELETE /lines/:id/sms/scheduled/:text': '',
  'POST /lines/:id/messages/mark-read': 'envelope_ids',
  'POST /lines/:id/media/upload': 'data_b64 mime filename',
  'POST /lines/:id/sms/broadcast': 'recipients body send_at',
  'POST /lines/:id/sms/recipients/check': 'recipients',
  'POST /bulk-texts': `${GROUP_TEXT} send_at`,
  'POST /bulk-texts/preview': GROUP_TEXT,
  'POST /bulk-texts/:id/cancel': '',
  'POST /bulk-texts/:id/resume': '',
  'POST /secure-chat/sessions': 'line_id patient_phone patient_email sealed_session_key',
  'POST /secure-chat/sessions/:id/invite': 'invite_url',
  'POST /secure-chat/sessions/:id/send': 'message_id ciphertext nonce',
  'POST /secure-chat/sessions/:id/attachments/upload-url': 'kind size_bytes',
  'POST /secure-chat/sessions/:id/close': '',

  // Registering for texts
  'POST /lines/:id/submit-10dlc':
    'campaignContent{description sample1 sample2 helpMessage optoutMessage messageFlow optinMessage} accept_fee_cents',
  'POST /lines/:id/refresh-10dlc': 'force',
  'POST /lines/:id/toll-free-verification': `${TOLL_FREE} accept_fee_cents`,
  'POST /lines/:id/toll-free-verification/check': TOLL_FREE,
  'POST /lines/:id/toll-free-verification/opt-in-page': 'opt_in_methods privacy_policy_url',
  'POST /lines/:id/toll-free-verification/consent-form': 'content_type data_b64 confirm_blank',
  'DELETE /lines/:id/toll-free-verification/consent-form': '',

  // Clients
  'POST /people': 'ciphertext_b64 key_version match_hashes',
  'PUT /people/:person': 'ciphertext_b64 key_version match_hashes if_rev',
  'DELETE /people/:person': '?if_rev',
  'POST /lines/:id/envelopes': 'type ciphertext_b64',
  'PUT /contacts/channel-prefs': 'phone email no_texts no_email secure_only',
  'PUT /payments/fee-exemptions': 'phone email',
  'DELETE /payments/fee-exemptions': 'phone email',
  'POST /contacts/texting-consent/ask': 'line_id phone',

  // The schedule
  'POST /lines/:id/scheduling/enable': '',
  'PATCH /lines/:id/scheduling': CALENDAR,
  'POST /lines/:id/scheduling/preview': CALENDAR,
  'POST /lines/:id/scheduling/appointments':
    'slot_start client_number client_email text_confirmation modality video_link',
  'POST /scheduling/appointments/:id/cancel': CANCELLATION,
  'POST /scheduling/bookings/:id/cancel': CANCELLATION,
  'POST /scheduling/waitlist/:id/offer': 'text',
  'POST /scheduling/waitlist/:id/remove': '',
  'POST /scheduling/waitlist/offer-opening': 'line_id form_id mode slot_start who channels{sms email} dry_run',

  // Forms
  'POST /forms': 'name template_kind template_id template_version mode form_slug',
  'PATCH /forms/:id':
    'name public_title public_description mode hosted_page_enabled embed_enabled show_practice_branding show_hipaa_badge show_hosted_header hosted_header_text form_slug new_client_inquiry',
  'DELETE /forms/:id': '',
  'POST /forms/:id/enable': 'enabled',
  'PUT /forms/:id/config': 'form_spec{*} theme_spec{*} source_template_kind source_template_id source_template_version',
  'PUT /forms/:id/recipients': 'recipient_mode recipient_key_ids',
  'PUT /forms/:id/notifications': 'notify_emails',
  'PUT /forms/:id/origins': 'origins',
  'PUT /forms/:id/video-link': 'video_link',
  'POST /forms/:id/embed-snippet': 'origin rotate',
  'POST /forms/preview': 'title description practice_slug form_spec{*} theme_spec{*}',
  'POST /settings/domains': 'domain',
  'POST /pdf-documents/upload-json': 'file_name content_base64 content_type size_bytes',
  'POST /bundles': PACKET,
  'PUT /bundles/:id': `${PACKET} bundle_slug show_practice_branding show_kivo_branding show_hosted_header hosted_header_text`,
  'DELETE /bundles/:id': '',
  'POST /intake-assignments': 'bundle_id form_id recipient_name recipient_email recipient_phone deadline_at',
  'PATCH /intake-assignments/:id': 'recipient_name recipient_email recipient_phone deadline_at',
  'POST /intake-assignments/:id/send-reminder': '',
  'POST /intake-assignments/:id/resend': '',
  'POST /intake-assignments/:id/revoke': '',
  'POST /intake-assignments/:id/reactivate': 'deadline_at',
  'POST /envelopes/ack': 'envelope_id ack',

  // Automations
  'PUT /flows/:id': 'name trigger_form_id graph{nodes{*} edges{*}} enabled',
  'DELETE /flows/:id': '',
  'POST /flows/:id/enable': 'enabled',
  'POST /flows/:id/test-run': 'mode form_id payload{*} safe_contact{*}',
  'POST /flows/:id/webhook-secret/rotate': '',
  'PUT /client-journey/settings': 'enabled booking_form_id reply_subject reply_body assignee_sub',
  'POST /client-journey/test': 'reply_subject reply_body booking_form_id',
  'POST /client-journey/:id/done': '',
  'POST /client-journey/submissions/:id/status': 'status',

  // Emails
  'POST /email/terms/accept': 'terms_version aup_version',
  'POST /email/setup': 'local_part display_name',
  'POST /email/domains': 'domain',
  'POST /email/domains/:id/connect-url': 'template',
  'POST /email/domains/:id/send-steps': 'to note',
  'POST /email/senders': 'local_part domain_id display_name kind owner_sub',
  'PATCH /email/senders/:id': 'display_name',
  'DELETE /email/senders/:id': '',
  'PUT /email/senders/:id/signature': 'signature',
  'PUT /email/senders/:id/readers': READER_LIST,
  'DELETE /email/senders/:id/readers/:sub': '',
  'POST /email/senders/:id/key': KEY_PAIR,
  'POST /email/senders/:id/key/wrapped': `key_version ${KEY_PAIR}`,
  'POST /email/senders/:id/key/rotate': `expected_version ${KEY_PAIR} wraps{device_id sub key_version sealed_b64}`,
  'POST /email/senders/:id/key-updates': 'key_version updates{device_id sub sealed{version sealed_b64}}',
  'PUT /email/settings': 'team_regular_allowed confirm',
  'POST /email/images': '*',
  'DELETE /email/images/:id': '',
  'POST /email/templates': EMAIL_TEMPLATE,
  'PATCH /email/templates/:id': `${EMAIL_TEMPLATE} version archived`,
  'POST /email/templates/preview': 'sends_as subject spec{*} secure{*} empty_fields',
  'POST /email/templates/:id/test': '',
  'PUT /email/automations':
    'key enabled bundle_id channels{email sms} hours_before sms_text email_subject email_body confirmations',

  // Newsletters
  'POST /mailing-lists': MAILING_LIST,
  'PATCH /mailing-lists/:id': MAILING_LIST,
  'DELETE /mailing-lists/:id': 'confirm_name',
  'POST /mailing-lists/:id/seen': '',
  'POST /mailing-lists/:id/members/:member/unsubscribe': '',
  'DELETE /mailing-lists/:id/members/:member': '',
  'POST /newsletters': 'name source{type id word_set} list_ids',
  'PATCH /newsletters/:id': 'version content{type spec{*} template_id values{*}}',
  'POST /newsletters/:id/cancel': 'version',
  'POST /newsletters/:id/preview': 'spec{*} subject empty_fields',
  'POST /newsletters/notes/:id/seen': '',
  'POST /newsletters/templates': 'name from_newsletter_id spec{*}',
  'PATCH /newsletters/templates/:id': 'version name spec{*}',
  'DELETE /newsletters/templates/:id': 'version',
  'POST /email/imports/check': 'html target',
  'POST /email/imports': 'html target name',
  'PATCH /email/imports/:id': 'version image{field image_id alt}',

  // Faxes
  'POST /faxes':
    'fax_number_id to pdf_b64 cover{to_name subject note} to_name save_contact{ciphertext_b64 key_version}',
  'PATCH /faxes/:fax': `done contact_id label label_text{${FAX_LABEL}}`,
  'DELETE /faxes/:fax': '',
  'POST /fax/numbers': 'phone_number display_name',
  'PATCH /fax/numbers/:number': 'display_name',
  'DELETE /fax/numbers/:number': 'confirm_phone_number',
  'POST /fax/contacts': 'ciphertext_b64 key_version fax_number source',
  'DELETE /fax/contacts/:office': '',
  'PUT /fax/contacts/:office': 'ciphertext_b64 key_version if_rev fax_number',

  // Team chat
  'POST /team/channels': 'name visibility members',
  'POST /team/messages': TEAM_MESSAGE,
  'DELETE /team/messages/:id': '',
  'POST /team/attachments/upload-url': 'size_bytes',
  'PUT /team/read': 'threads{*}',
  'POST /lines/:id/team/send': TEAM_MESSAGE,
  'DELETE /lines/:id/team/:message': '',

  // Payments
  'POST /payments/account': '',
  'POST /payments/account/onboarding-link': '',
  'POST /payments/account/remind-owner': '',
  'POST /payments/ask-owner': 'action to_sub amount_cents person_id request_id',
  'POST /payments/send-plan': 'channel phone line_id',
  'POST /payments/requests': `${PAYMENT_ITEMS} channel recipient{phone email} payer{name relation phone email} person_id appointment_id tip_for_sub line_id expires_in_days confirm_duplicate send_mode memo_sealed consent_basis{*}`,
  'PATCH /payments/requests/:id': `version ${PAYMENT_ITEMS} expires_in_days memo_sealed`,
  'POST /payments/requests/:id/undo': 'outbox_id',
  'POST /payments/requests/:id/send-now': '',
  'POST /payments/requests/:id/remind': '',
  'POST /payments/requests/:id/send-again': '',
  'POST /payments/requests/:id/resend-receipt': '',
  'POST /payments/requests/:id/cancel': '',
  'POST /payments/requests/:id/wrong-recipient': '',
  'POST /payments/requests/:id/paid-other-way': 'method amount_cents',
  'POST /payments/requests/:id/paid-other-way/undo': '',
  'POST /payments/requests/:id/keep': '',
  'POST /payments/requests/:id/client-disputed': '',
  'POST /payments/requests/:id/refunds': 'amount_cents reason',

  // The AI receptionist, and the website chat
  'PATCH /lines/:id/ai-assistant': 'ai_assistant_config{*}',
  'POST /lines/:id/ai-learning/faq': 'question answer category',
  'PATCH /lines/:id/ai-learning/faq/:faq': 'question answer',
  'DELETE /lines/:id/ai-learning/faq/:faq': '',
  'POST /lines/:id/ai-learning/feedback': '*',
  'PATCH /lines/:id/crisis': 'crisis_config{*}',
  'POST /lines/:id/crisis/test': '',
  'PUT /lines/:id/call-screening':
    'config{enabled mode basic{method} unclear_action whisper categories{id name description action builtin}}',
  'PATCH /practice/ai-knowledge':
    'services insurance_accepted custom_info faqs{question answer suggest} help_videos{id title url about} system_prompt practice_name address phone website hours therapist_bios{name title specialties}',
  'PATCH /practice/chat-config':
    'enabled avatar_id bot_name bot_role bot_personality greeting consent_text require_name logo_url theme_color position bubble_size teaser_text bubble_pulse contact_form_enabled after_hours after_hours_message business_hours scheduling_enabled scheduling_form_id scheduling_url allowed_domains',
  'POST /practice/chatbot-:kind/initiate': 'content_type size_bytes',
  'POST /practice/chatbot-:kind/finalize': 'gcs_path',
  'DELETE /practice/chatbot-:kind': '',

  // Moving numbers in and away
  'POST /lines/port/check': 'phone_number',
  'POST /lines/port': 'phone_number display_name kind',
  'PATCH /lines/port/:id': `carrier_name account_number pin account_passcode btn other_numbers_stay new_billing_phone_number entity_name auth_person_name auth_person_title service_address{${ADDRESS}} authorized_username source source_variant answer_subs emergency_address_id owner_sub`,
  'POST /lines/port/:id/loa': 'typed_name consent signature_style signature_strokes signature_aspect',
  'POST /lines/port/:id/bill': 'filename mime data_b64 document_type',
  'POST /lines/port/:id/submit': '',
  'POST /lines/port/:id/resubmit': 'note',
  'POST /lines/port/:id/comments': 'body',
  'POST /lines/port/:id/cancel': '',
  'POST /port-outs/:id/answer': 'answer',
  'PUT /port-out/pin': 'line_id fax_number_id pin',
  'DELETE /port-out/pin': 'line_id fax_number_id',
  'POST /port-out/pin/reveal': 'line_id fax_number_id',

  // Files, the pages in a client's browser, and this stand-in's own page
  'PUT /storage/:id': '*',
  'PUT /storage/:id/:blob': '*',
  'POST /client/:id/files': '*',
  'POST /client/:id/submissions': '*',
  'POST /client/:id/steps/:step/holds': '*',
  'DELETE /client/:id/holds/:hold': '*',
  'POST /intake/:token/:form': '*',
  'POST /s/:id/visit': '*',
  'POST /s/:id/send': '*',
  'POST /s/:id/upload-url': '*',
  'POST /': '*',
}
