import type { meetings } from '../../bridge/families/meetings.ts'
import { accessToWithdraw, forgetAccess, rememberAccess } from '../meetings/access.ts'
import {
  addAudioParts,
  audioInfo,
  finishAudio,
  getAudioRetention,
  loadAudioTakes,
  revealAudio,
  saveAudioTakes,
  setAudioRetention,
  setKeepAudio,
} from '../meetings/audio.ts'
import { enhanceRecord, extractCommitments } from '../meetings/brief.ts'
import { exportMeeting } from '../meetings/export.ts'
import { buildMeetingPrep, getSeriesPrefs, setSeriesPrefs } from '../meetings/prep.ts'
import { listTranscriptSegments, saveTranscriptSegments, searchMeetingSegments } from '../meetings/segments.ts'
import { createMeeting, deleteMeeting, getMeeting, listMeetings, updateMeeting } from '../meetings/store.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof meetings> = {
  list: listMeetings,
  get: getMeeting,
  create: createMeeting,
  update: updateMeeting,
  delete: deleteMeeting,
  segments: listTranscriptSegments,
  saveSegments: saveTranscriptSegments,
  searchSegments: (query, limit) => searchMeetingSegments(query, limit),
  prep: buildMeetingPrep,
  getSeriesPrefs,
  setSeriesPrefs,
  saveAudioTakes,
  addAudioParts,
  finishAudio,
  audioInfo,
  loadAudioTakes,
  keepAudio: setKeepAudio,
  revealAudio,
  getAudioRetention,
  setAudioRetention,
  export: exportMeeting,
  accessToWithdraw,
  rememberAccess,
  forgetAccess,
  extractCommitments: (input) => extractCommitments({ ...input }),
  enhanceRecord: (input) => enhanceRecord({ ...input }),
}
