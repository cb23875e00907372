import type { LocationTexts } from './en.ts';

const everyService = {
missingConfigParams:'位置服務尚未設定完整：缺少 {{params}}。請告知系統管理員。',requestLocationFailed:'無法查詢您的位置。',failedToSetLocation:'無法儲存地址，請再試一次。'};

export const texts: LocationTexts = {
title:'緊急位置',gettingSavedLocation:'正在尋找您的位置…',virtualEnvText:'您使用的是虛擬桌面，因此無法偵測您的位置。請自行隨時更新這個地址。',close:'關閉',serviceNotInstalled:'尚未安裝網路小幫手。',serviceNotRunning:'網路小幫手沒有在執行，因此無法偵測您的位置。',currentLocation:'目前的位置',otherLocations:'其他位置',locationNotDetected:'沒有偵測到位置。緊急電話不會告知您所在的位置。',add:'新增',edit:'編輯',delete:'刪除',setLocationMessage:'請輸入救援人員應前往的地址。',copyFrom:'從已儲存的位置複製',or:'或',locationName:'位置名稱',locationInfo:'樓層、戶號或房間',street:'門牌號碼與街道',city:'城市',country:'國家/地區',state:'州或省',postalCode:'郵遞區號',locationNameRequired:'請輸入名稱，例如「住家」。',exceedingFieldLengthForLIS:'最多 60 個字元。',exceedingFieldLengthForRedSky:'最多 20 個字元。',streetRequired:'請輸入門牌號碼與街道。',cityRequired:'請輸入城市。',countryRequired:'請選擇國家/地區。',stateRequired:'請選擇州或省。',postalCodeRequired:'請輸入郵遞區號。',postalCodeNotValid:'請輸入如 62701 或 K1A 0B1 的郵遞區號。',cancel:'取消',save:'儲存',saving:'儲存中…',confirm:'確認',done:'完成',userEnteredAddress:'您輸入的是',
vnh:{installText:'請安裝網路小幫手，才能偵測您的位置。',downloadLatest:'網路小幫手已推出新版本。',learnMoreLinkText:'深入瞭解',installationLinkText:'下載'},
redSky:{getTokenFailed:'無法登入位置服務。',correctedAddress:'已更正並儲存',suggestedAddress:'您指的是哪一個地址？',addressNotCorrect:'找不到這個地址，請檢查。',countryNotValid:'這個地址不在所選的國家/地區。',locationNameAlreadyExists:'另一個位置已使用這個名稱，請選擇其他名稱。',...everyService},
intrado:{exceedingLocationNameFieldLengthIntrado:'最多 56 個字元。',exceedingLocationInfoFieldLengthIntrado:'最多 60 個字元。',geoCodeError:'找不到這個地址，請檢查。',hnoLengthExceeds:'門牌號碼太長。',streetMandatory:'請在門牌號碼後面輸入街道。',streetLengthExceeds:'街道名稱太長。',streetSuffixLengthExceeds:'街道名稱的字尾太長。',prdInvalid:'街道名稱前面的方位無效。',podInvalid:'街道名稱後面的方位無效。',cityInvalid:'城市無效。',cityLengthExceeds:'城市名稱太長。',serverError:'位置服務發生問題，請稍後再試。',...everyService},
lis:everyService,
};
