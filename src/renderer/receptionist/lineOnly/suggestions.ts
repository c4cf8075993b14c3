/**
 * Offers ready-made words for a practice's services and insurers, in the shape that a select
 * takes. Value and label are the same text, so a picked entry is stored as the words themselves,
 * with no id behind them. Changing a word here therefore leaves the records that hold the old one
 * as they are, and the field goes on showing it like a word typed by hand.
 */
const optionsOf = (words: readonly string[]) => words.map((value) => ({ value, label: value }))

// prettier-ignore
export const SERVICES = optionsOf([
  'Individual therapy', 'Couples therapy', 'Family therapy', 'Group therapy', 'Child & adolescent', 'Psychiatry',
  'Psychological testing', 'EMDR', 'CBT', 'DBT', 'Play therapy', 'Art therapy', 'Substance abuse', 'Trauma & PTSD',
  'Anxiety & depression', 'Grief counseling', 'Medication management', 'Crisis intervention', 'Primary care',
  'Preventive care', 'Wellness exams', 'Annual physicals', 'Chronic disease management', 'Urgent care',
  'General dentistry', 'Cosmetic dentistry', 'Orthodontics', 'Oral surgery', 'Pediatric dentistry', 'Periodontics',
  'Endodontics', 'Dental implants', 'Chiropractic adjustments', 'Physical therapy', 'Sports rehabilitation',
  'Pain management', 'Occupational therapy', 'Massage therapy', 'Dermatology', 'Botox', 'Dermal fillers',
  'Chemical peels', 'Laser treatments', 'Facials', 'Skin cancer screening', 'Optometry', 'Eye exams',
  'Contact lens fitting', 'Vision therapy', 'Cardiology', 'Orthopedics', 'OB/GYN', 'Pediatrics', 'ENT',
  'Allergy & immunology', 'Gastroenterology', 'Neurology', 'Urology', 'Telehealth', 'Life coaching',
  'Nutrition counseling', 'Speech therapy',
])

// prettier-ignore
export const INSURERS = optionsOf([
  'Aetna', 'Anthem BCBS', 'Blue Cross Blue Shield', 'Cigna / Evernorth', 'Humana', 'Kaiser Permanente', 'Medicaid',
  'Medicare', 'Molina Healthcare', 'Oscar Health', 'Tricare', 'UnitedHealthcare / Optum', 'Ambetter', 'Centene',
  'Guardian', 'MetLife', 'Delta Dental', 'VSP', 'EyeMed', "Workers' compensation", 'Self-pay', 'Sliding scale',
])
