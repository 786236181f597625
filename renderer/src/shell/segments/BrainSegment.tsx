import { SEGMENTS } from '../../lib/catalogue/segments.ts'
import { SegmentShell } from './SegmentShell.tsx'

export default () => <SegmentShell def={SEGMENTS.zuderuvoze} />
