import ShieldAlert from 'lucide-react/icons/shield-alert'
import { APEX_GRANT_WARNING, isApexRole } from '../../../../shared/communities/authority.ts'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import styles from './MemberMenu.module.css'

export const ApexRoleMark = ({ role }: { role: Pick<RoleRecord, 'permissions'> }) =>
  isApexRole(role) && (
    <>
      <ShieldAlert className={`icon xs ${styles.apex}`} aria-hidden />
      <span className="sr">{APEX_GRANT_WARNING}</span>
    </>
  )
