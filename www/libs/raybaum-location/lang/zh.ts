import type { LocationTexts } from './en.ts';

const everyService = {
missingConfigParams:'位置服务尚未设置完整：缺少 {{params}}。请告知管理员。',requestLocationFailed:'无法查询您的位置。',failedToSetLocation:'无法保存地址，请重试。'};

export const texts: LocationTexts = {
title:'紧急位置',gettingSavedLocation:'正在查找您的位置…',virtualEnvText:'您使用的是虚拟桌面，因此无法检测您的位置。请自行及时更新此地址。',close:'关闭',serviceNotInstalled:'未安装网络助手。',serviceNotRunning:'网络助手未运行，因此无法检测您的位置。',currentLocation:'当前位置',otherLocations:'其他位置',locationNotDetected:'未检测到位置。紧急呼叫将不会告知您所在的位置。',add:'添加',edit:'编辑',delete:'删除',setLocationMessage:'请输入应派遣救援的地址。',copyFrom:'从已保存的位置复制',or:'或',locationName:'位置名称',locationInfo:'楼层、公寓或房间',street:'门牌号和街道',city:'城市',country:'国家/地区',state:'州或省',postalCode:'邮政编码',locationNameRequired:'请输入名称，例如“家”。',exceedingFieldLengthForLIS:'最多 60 个字符。',exceedingFieldLengthForRedSky:'最多 20 个字符。',streetRequired:'请输入门牌号和街道。',cityRequired:'请输入城市。',countryRequired:'请选择国家/地区。',stateRequired:'请选择州或省。',postalCodeRequired:'请输入邮政编码。',postalCodeNotValid:'请输入类似 62701 或 K1A 0B1 的编码。',cancel:'取消',save:'保存',saving:'正在保存…',confirm:'确认',done:'完成',userEnteredAddress:'您输入的是',
vnh:{installText:'请安装网络助手，以便检测您的位置。',downloadLatest:'网络助手有新版本。',learnMoreLinkText:'了解详情',installationLinkText:'下载'},
redSky:{getTokenFailed:'无法登录位置服务。',correctedAddress:'已更正并保存',suggestedAddress:'您指的是哪个地址？',addressNotCorrect:'未找到此地址，请检查。',countryNotValid:'此地址不在所选的国家/地区。',locationNameAlreadyExists:'另一个位置已使用此名称，请另选一个。',...everyService},
intrado:{exceedingLocationNameFieldLengthIntrado:'最多 56 个字符。',exceedingLocationInfoFieldLengthIntrado:'最多 60 个字符。',geoCodeError:'未找到此地址，请检查。',hnoLengthExceeds:'门牌号过长。',streetMandatory:'请在门牌号之后输入街道。',streetLengthExceeds:'街道名称过长。',streetSuffixLengthExceeds:'街道后缀过长。',prdInvalid:'街道名称前的方位无效。',podInvalid:'街道名称后的方位无效。',cityInvalid:'城市无效。',cityLengthExceeds:'城市名称过长。',serverError:'位置服务出现问题，请稍后重试。',...everyService},
lis:everyService,
};
