import type { NotificationPrefsApi } from '../../../../domains/notifications/index.ts'
import styles from './notifications.module.css'

const CATEGORIES = [
  ['calls', 'Incoming calls'],
  ['dms', 'Direct messages'],
  ['friendRequests', 'Friend requests'],
  ['friendAccepted', 'Friend request accepted'],
  ['friendOnline', 'Friend comes online'],
  ['events', 'Scheduled event starting'],
] as const

const COLUMNS = [
  { field: 'sound', heading: 'Sound', action: 'Turn sound on or off for every event' },
  { field: 'notify', heading: 'Notification', action: 'Turn notifications on or off for every event' },
] as const

export function EventTable({ prefs, setCategory }: Pick<NotificationPrefsApi, 'prefs' | 'setCategory'>) {
  const disabled = !prefs.master

  const toggleColumn = (field: 'sound' | 'notify') => {
    const on = !CATEGORIES.every(([category]) => prefs[category][field])
    for (const [category] of CATEGORIES) setCategory(category, { [field]: on })
  }

  return (
    <table className={styles.matrix} aria-label="Per-event notifications">
      <thead>
        <tr>
          <td />
          {COLUMNS.map(({ field, heading, action }) => (
            <th key={field} scope="col">
              <button
                type="button"
                className="link"
                aria-label={action}
                title={action}
                disabled={disabled}
                onClick={() => toggleColumn(field)}
              >
                {heading}
              </button>
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {CATEGORIES.map(([category, label]) => (
          <tr key={category}>
            <th scope="row">{label}</th>
            {COLUMNS.map(({ field, heading }) => (
              <td key={field}>
                <label className="check">
                  <input
                    type="checkbox"
                    aria-label={`${label}: ${heading.toLowerCase()}`}
                    checked={prefs[category][field]}
                    disabled={disabled}
                    onChange={(event) => setCategory(category, { [field]: event.target.checked })}
                  />
                </label>
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
