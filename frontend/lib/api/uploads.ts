import { MEGABYTE, readAsDataUrl } from '../base/files.ts';
import { call, ServiceError } from './request.ts';

const SIZE_LIMIT = 50 * MEGABYTE;

const uploadDataUrl = async (data_url: string) =>
  (await call<{ url: string }>('POST', '/uploads', { data_url })).url;

async function uploadFile(file: File): Promise<string> {
  if (!/^(image|video|audio)\//.test(file.type))
    throw new ServiceError('이미지·영상·오디오 파일만 올릴 수 있습니다');
  if (file.size > SIZE_LIMIT) throw new ServiceError('파일은 50MB 이하만 올릴 수 있습니다');
  return uploadDataUrl(await readAsDataUrl(file));
}

export const uploadsApi = { uploadFile, uploadDataUrl };
